import type { Body } from '../_shared/answers.ts'

const MAX_PAGE_SIZE = 100

export interface Page {
  page: number
  pageSize: number
  /** Positions of its first and last row. */
  from: number
  to: number
}

export function readPage(body: Body): Page {
  const page = Math.max(1, Math.trunc(Number(body.page)) || 1)
  const pageSize = Math.min(MAX_PAGE_SIZE, Math.max(1, Math.trunc(Number(body.pageSize)) || 20))
  const from = (page - 1) * pageSize
  return { page, pageSize, from, to: from + pageSize - 1 }
}

/** The trimmed text, or undefined for none. */
export function readOptionalText(value: unknown): string | undefined {
  return typeof value === 'string' && value.trim() ? value.trim() : undefined
}
