import { ArrowDown, ArrowUp, ChevronsUpDown } from 'lucide-react'
import { Fragment, memo, type ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import { useGrowingList } from './useGrowingList'

export interface TableColumn<Row> {
  id: string
  heading: string
  cell: (row: Row) => ReactNode
  /** Its heading becomes a button that asks `onSort` for this order. */
  isSortable?: boolean
  /** Figures stand at the right. */
  align?: 'left' | 'right'
  /** A CSS width such as "8rem"; columns without one share the rest. */
  width?: string
  /**
   * Its place in the card that a row becomes on phones: "title" (the first column, unless another asks for it),
   * "end" at the right of the title, "text" below it, "labelled" below it after its heading,
   * "wide" in all the room that others leave there, or "hidden". With columns "above" it, the last of them at the right,
   * the title has a line to itself.
   */
  onPhone?: 'above' | 'title' | 'end' | 'text' | 'labelled' | 'wide' | 'hidden'
}

export interface TableSort {
  columnId: string
  isDescending: boolean
}

interface TableProps<Row> {
  /** What the table lists, for people who do not see the page around it. */
  label: string
  columns: TableColumn<Row>[]
  rows: Row[]
  rowKey: (row: Row) => string
  sort?: TableSort | null
  /** The rows come in sorted: the table only shows and reports the order. */
  onSort?: (sort: TableSort) => void
  /** Opens the row's subject, by a press anywhere on it or by keyboard. */
  onRowClick?: (row: Row) => void
  selectedKey?: string | null
  /** What opens below a row; nothing for a closed one. */
  details?: (row: Row) => ReactNode
  /** Stands in place of the rows when there are none. */
  empty?: ReactNode
  /** Below the rows: pages, a total. */
  footer?: ReactNode
  /** Newer rows are on their way: these stay readable meanwhile. */
  isBusy?: boolean
  /** Leaves out the frame, inside a flush `Card`. */
  isFlush?: boolean
  /** Its columns need a wide screen: on tablets, too, rows are cards. */
  hasManyColumns?: boolean
  className?: string
}

/** An administrator's list: columns for the eye to run down, cards where there is no room for them. */
export function Table<Row>(props: TableProps<Row>) {
  const { label, columns, rows, rowKey, sort, onSort, details, empty, footer, isBusy = false, isFlush = false } = props
  const { shownCount, growMark } = useGrowingList(rows.length, `${sort?.columnId} ${sort?.isDescending}`)
  const titleId = (columns.find(({ onPhone }) => onPhone === 'title') ?? columns[0])?.id

  return (
    <div
      className={classNames(
        'min-w-0 overflow-clip',
        props.hasManyColumns ? '@container/many-columns' : '@container',
        !isFlush && 'rounded-xl border bg-card',
        props.className,
      )}
    >
      {rows.length === 0 && empty ? (
        empty
      ) : (
        <table
          aria-label={label}
          aria-busy={isBusy}
          className={classNames(
            'w-full table-fixed text-sm transition-opacity as-cards:block',
            isBusy && 'opacity-60 delay-150',
          )}
        >
          <thead className="sticky -top-px z-2 bg-card as-cards:block">
            <tr className="scrollbar-hide bg-muted/50 as-cards:flex as-cards:overflow-x-auto as-cards:px-2 as-cards:not-has-[button]:sr-only">
              {columns.map((column) => (
                <Heading key={column.id} column={column} sort={sort} onSort={onSort} />
              ))}
            </tr>
          </thead>
          <tbody className="as-cards:block">
            {rows.slice(0, shownCount).map((row) => {
              const key = rowKey(row)
              const opened = details?.(row)
              return (
                <Fragment key={key}>
                  <TableRow
                    row={row}
                    columns={columns}
                    titleId={titleId}
                    onRowClick={props.onRowClick}
                    isSelected={key === props.selectedKey}
                    isOpen={details && !!opened}
                  />
                  {opened && (
                    <tr className="border-t bg-muted/30 as-cards:block">
                      <td colSpan={columns.length} className="p-4 as-cards:block">
                        {opened}
                      </td>
                    </tr>
                  )}
                </Fragment>
              )
            })}
          </tbody>
        </table>
      )}
      {growMark}
      {footer && <div className="border-t px-4 py-1 text-sm text-muted-foreground">{footer}</div>}
    </div>
  )
}

interface HeadingProps<Row> {
  column: TableColumn<Row>
  sort: TableSort | null | undefined
  onSort: ((sort: TableSort) => void) | undefined
}

function Heading<Row>({ column, sort, onSort }: HeadingProps<Row>) {
  const isSorted = sort?.columnId === column.id
  const isButton = column.isSortable && onSort
  const SortMark = !isSorted ? ChevronsUpDown : sort.isDescending ? ArrowDown : ArrowUp
  const isRight = column.align === 'right'
  return (
    <th
      scope="col"
      style={{ width: column.width }}
      aria-sort={isSorted ? (sort.isDescending ? 'descending' : 'ascending') : undefined}
      className={classNames(
        'h-9 px-3 text-label text-muted-foreground uppercase first:pl-4 last:pr-4 as-cards:w-auto! as-cards:px-0!',
        isRight ? 'text-right' : 'text-left',
        !isButton && 'as-cards:sr-only',
      )}
    >
      {isButton ? (
        <button
          type="button"
          onClick={() => onSort({ columnId: column.id, isDescending: isSorted && !sort.isDescending })}
          className={classNames(
            'inline-flex h-9 max-w-full items-center gap-1 rounded-md uppercase -outline-offset-2 hover:text-foreground as-cards:h-11 as-cards:px-2',
            isRight && 'flex-row-reverse',
            isSorted && 'text-foreground',
          )}
        >
          <span className="truncate">{column.heading}</span>
          <SortMark aria-hidden className={classNames('size-3 shrink-0', !isSorted && 'opacity-50')} />
        </button>
      ) : (
        <span className="block truncate">{column.heading}</span>
      )}
    </th>
  )
}

interface TableRowProps<Row> extends Pick<TableProps<Row>, 'columns' | 'onRowClick'> {
  row: Row
  titleId: string | undefined
  isSelected: boolean
  /** Left out where rows have no details. */
  isOpen?: boolean
}

function PlainTableRow<Row>({ row, columns, titleId, onRowClick, isSelected, isOpen }: TableRowProps<Row>) {
  const hasLineAbove = columns.some(({ onPhone }) => onPhone === 'above')
  return (
    <tr
      aria-selected={isSelected || undefined}
      className={classNames(
        'relative scroll-mt-6 border-t as-cards:flex as-cards:flex-wrap as-cards:items-center as-cards:gap-x-2 as-cards:gap-y-0.5 as-cards:px-4 as-cards:py-2.5',
        // Ends the first line of the card, after the title and what stands at its right.
        'as-cards:after:order-2 as-cards:after:basis-full',
        onRowClick && 'hover:bg-foreground/4 has-[>td>button:focus-visible]:bg-foreground/4',
        isSelected && 'bg-primary/10 hover:bg-primary/10',
      )}
    >
      {columns.map((column) => {
        const isTitle = column.id === titleId
        const place = isTitle ? 'title' : (column.onPhone ?? 'text')
        const content = column.cell(row)
        return (
          <td
            key={column.id}
            data-heading={column.heading}
            className={classNames(
              'h-10 truncate enlarged:whitespace-normal enlarged:wrap-anywhere px-3 first:pl-4 last:pr-4 pointer-coarse:h-11 as-cards:h-auto! as-cards:p-0!',
              column.align === 'right' && 'text-right',
              PHONE_PLACES[place],
              isTitle && hasLineAbove && 'as-cards:min-w-full!',
              // Controls of their own lie above the row's.
              !isTitle && '[&_:is(a,button)]:relative [&_:is(a,button)]:z-1',
            )}
          >
            {isTitle && onRowClick ? (
              <button
                type="button"
                aria-expanded={isOpen}
                onClick={() => onRowClick(row)}
                className="block w-full truncate enlarged:whitespace-normal text-left outline-none after:absolute after:inset-0 after:-outline-offset-2 focus-visible:after:outline-2 focus-visible:after:outline-primary"
              >
                {content}
              </button>
            ) : (
              content
            )}
          </td>
        )
      })}
    </tr>
  )
}

/** As the list grows, the rows that stand already are not drawn again. */
const TableRow = memo(PlainTableRow) as typeof PlainTableRow

const PHONE_PLACES = {
  above: 'as-cards:-order-1 as-cards:last:ml-auto',
  title: 'font-medium as-cards:min-w-1/2 as-cards:flex-1',
  end: 'as-cards:order-1 as-cards:max-w-[45%] as-cards:self-start',
  text: 'as-cards:order-3 as-cards:text-[0.8125rem] as-cards:text-muted-foreground as-cards:empty:hidden',
  labelled:
    'as-cards:order-3 as-cards:text-[0.8125rem] as-cards:before:mr-1.5 as-cards:before:text-muted-foreground as-cards:before:content-[attr(data-heading)]',
  wide: 'as-cards:order-3 as-cards:max-w-full as-cards:grow as-cards:text-[0.8125rem] as-cards:text-muted-foreground',
  hidden: 'as-cards:hidden',
}
