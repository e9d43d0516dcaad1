/** The small grammar of the assistant's answers. */

export type AgentBlock =
  /** Level 1 is the largest; 3 is a label over a section. */
  | { kind: 'heading'; level: 1 | 2 | 3 | 4; text: string }
  | { kind: 'bullets'; items: string[] }
  /** Markers are shown as they were written: "2)". */
  | { kind: 'numbered'; items: { marker: string; text: string }[] }
  | { kind: 'paragraph'; text: string }
  | { kind: 'rule' }
  | { kind: 'gap' }

export interface AgentSegment {
  style: 'plain' | 'bold' | 'italic' | 'code'
  text: string
}

/** Models forget the space after the hashes. */
export function normalizeAgentHeading(line: string): string {
  return line.replace(/^(#{1,6})(?=[^\s#])/, '$1 ')
}

export function parseAgentMarkdown(content: string): AgentBlock[] {
  const blocks: AgentBlock[] = []
  for (const line of content.split('\n').map(normalizeAgentHeading)) {
    const heading = /^(#{1,6})\s(.*)$/s.exec(line)
    const bullet = /^[-*•]\s+(.*)$/s.exec(line)
    const numbered = /^(\d+[.)])\s+(.*)$/s.exec(line)
    const previous = blocks.at(-1)
    if (heading) {
      const level = Math.min(heading[1]?.length ?? 1, 4) as 1 | 2 | 3 | 4
      blocks.push({ kind: 'heading', level, text: heading[2]?.trim() ?? '' })
    } else if (bullet) {
      const text = bullet[1] ?? ''
      if (previous?.kind === 'bullets') previous.items.push(text)
      else blocks.push({ kind: 'bullets', items: [text] })
    } else if (numbered) {
      const item = { marker: numbered[1] ?? '', text: numbered[2] ?? '' }
      if (previous?.kind === 'numbered') previous.items.push(item)
      else blocks.push({ kind: 'numbered', items: [item] })
    } else if (/^-{3,}$/.test(line.trim())) blocks.push({ kind: 'rule' })
    else if (line.trim() !== '') blocks.push({ kind: 'paragraph', text: line })
    else if (previous) blocks.push({ kind: 'gap' })
  }
  return blocks
}

/** Bold, italic and code do not lie inside one another. */
export function splitAgentInline(line: string): AgentSegment[] {
  return line
    .split(/(\*\*[^*\n]+\*\*|\*[^*\n]+\*|`[^`\n]+`)/)
    .filter((text) => text !== '')
    .map((text): AgentSegment => {
      if (text.length > 4 && text.startsWith('**') && text.endsWith('**'))
        return { style: 'bold', text: text.slice(2, -2) }
      if (text.length > 2 && text.startsWith('*') && text.endsWith('*'))
        return { style: 'italic', text: text.slice(1, -1) }
      if (text.length > 2 && text.startsWith('`') && text.endsWith('`'))
        return { style: 'code', text: text.slice(1, -1) }
      return { style: 'plain', text }
    })
}
