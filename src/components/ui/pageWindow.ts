export type PageSlot = number | 'gap-before' | 'gap-after'

/** The pages that a pager names, with gaps for those it leaves out. */
export function pageWindow(current: number, total: number): PageSlot[] {
  if (total <= 5) return Array.from({ length: total }, (_, index) => index + 1)
  if (current <= 3) return [1, 2, 3, 4, 'gap-after', total]
  if (current >= total - 2) return [1, 'gap-before', total - 3, total - 2, total - 1, total]
  return [1, 'gap-before', current - 1, current, current + 1, 'gap-after', total]
}
