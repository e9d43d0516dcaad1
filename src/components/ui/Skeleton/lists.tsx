import { classNames } from '../../../utils/classNames'
import { Bar, Block, type SkeletonPartProps, upTo } from './Skeleton'

interface SkeletonTableRowProps extends SkeletonPartProps {
  columns?: number
}

export function SkeletonTableRow({ columns = 5, delay = 0, className }: SkeletonTableRowProps) {
  const widthOf = (column: number) => (column === 0 ? 'w-32' : column === columns - 1 ? 'w-16' : 'w-24')
  return (
    <tr className={className}>
      {upTo(columns).map((column) => (
        <td key={column} className="px-4 py-4">
          <Bar className={classNames('h-4 max-w-full', widthOf(column))} delay={delay + 40 * column} />
        </td>
      ))}
    </tr>
  )
}

interface SkeletonTableProps {
  rows?: number
  columns?: number
  className?: string
}

export function SkeletonTable({ rows = 5, columns = 5, className }: SkeletonTableProps) {
  return (
    <div aria-hidden className={classNames('overflow-hidden rounded-2xl border bg-card', className)}>
      <table className="w-full">
        <thead>
          <tr className="border-b bg-muted/50">
            {upTo(columns).map((column) => (
              <td key={column} className="px-4 py-3">
                <Bar className="h-3 w-16 max-w-full" delay={30 * column} />
              </td>
            ))}
          </tr>
        </thead>
        <tbody className="divide-y">
          {upTo(rows).map((row) => (
            <SkeletonTableRow key={row} columns={columns} delay={100 + 60 * row} className="even:bg-muted/25" />
          ))}
        </tbody>
      </table>
    </div>
  )
}

export function SkeletonListItem({ delay = 0, className }: SkeletonPartProps) {
  return (
    <div aria-hidden className={classNames('rounded-2xl border bg-card p-4', className)}>
      <div className="flex items-center justify-between gap-4">
        <Bar className="h-4 w-28" delay={delay} />
        <Bar className="h-3 w-20" delay={delay + 40} />
      </div>
      <Bar className="mt-3 h-3 w-36" delay={delay + 80} />
      <div className="mt-4 flex gap-2">
        <Block className="h-5 w-20 rounded-full" delay={delay + 120} />
        <Block className="h-5 w-16 rounded-full" delay={delay + 150} />
      </div>
    </div>
  )
}

export function SkeletonListRow({ delay = 0, className }: SkeletonPartProps) {
  return (
    <div aria-hidden className={classNames('flex items-center gap-3 rounded-2xl border bg-card p-4', className)}>
      <Block className="size-10" delay={delay} />
      <div className="min-w-0 flex-1 space-y-2">
        <Bar className="h-4 w-3/4" delay={delay + 50} />
        <Bar className="h-3 w-1/2" delay={delay + 100} />
      </div>
    </div>
  )
}
