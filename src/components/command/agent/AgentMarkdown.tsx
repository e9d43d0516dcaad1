/*
 * Turns the assistant's text into React elements. parseAgentMarkdown cuts it into blocks, Block
 * draws each by its kind, and renderAgentInline styles the pieces within a line. Text is passed on
 * as React children and not as HTML, so tags in an answer appear as characters.
 */
import { memo, type ReactNode } from 'react'
import { type AgentBlock, parseAgentMarkdown, splitAgentInline } from '../../../utils/agentMarkdown'

/**
 * Looked up by block.level. Headings are drawn as paragraphs with these classes, so an answer adds
 * nothing to the heading outline of the page.
 */
const HEADINGS = {
  1: 'text-lg font-bold',
  2: 'text-base font-bold',
  3: 'text-label text-primary uppercase',
  4: 'text-sm font-semibold',
}

/** An answer of the assistant; everything that is not its grammar shows as it was written. */
export const AgentMarkdown = memo(function AgentMarkdown({ content }: { content: string }) {
  // Thanks to memo the text is parsed again only when content changes, not whenever the chat
  // around it renders.
  return (
    <div className="space-y-1.5 wrap-anywhere">
      {parseAgentMarkdown(content).map((block, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a finished text does not change its order.
        <Block key={index} block={block} />
      ))}
    </div>
  )
})

/**
 * There is no default case: a new kind of block needs its own case here, or it draws nothing.
 */
function Block({ block }: { block: AgentBlock }) {
  switch (block.kind) {
    case 'heading':
      return <p className={HEADINGS[block.level]}>{renderAgentInline(block.text)}</p>
    case 'bullets':
      return (
        <ul className="space-y-1">
          {block.items.map((text, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: see above.
            <li key={index} className="flex gap-2.5">
              <span aria-hidden className="mt-[0.6em] size-1.5 shrink-0 rounded-full bg-primary" />
              <span className="min-w-0">{renderAgentInline(text)}</span>
            </li>
          ))}
        </ul>
      )
    case 'numbered':
      // The marker comes from the parsed block instead of being counted here, so a list whose
      // first marker is 3 is shown starting at 3.
      return (
        <ol className="space-y-1">
          {block.items.map(({ marker, text }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: see above.
            <li key={index} className="flex gap-2.5">
              <span className="w-6 shrink-0 text-right font-mono text-primary">{marker}</span>
              <span className="min-w-0">{renderAgentInline(text)}</span>
            </li>
          ))}
        </ol>
      )
    case 'rule':
      return <hr />
    case 'gap':
      return <div className="h-1" />
    case 'paragraph':
      return <p>{renderAgentInline(block.text)}</p>
  }
}

/**
 * Returns the pieces in their order. Styled ones need a key, built from position and style, such
 * as "1-bold" for a bold second piece; plain ones stay bare strings, which React accepts in an
 * array without a key.
 */
export function renderAgentInline(line: string): ReactNode[] {
  return splitAgentInline(line).map(({ style, text }, index) => {
    const key = `${index}-${style}`
    if (style === 'bold') return <strong key={key}>{text}</strong>
    if (style === 'italic') return <em key={key}>{text}</em>
    if (style === 'code')
      return (
        <code key={key} className="rounded-md bg-foreground/8 px-1.5 py-0.5 font-mono text-[0.9em]">
          {text}
        </code>
      )
    return text
  })
}
