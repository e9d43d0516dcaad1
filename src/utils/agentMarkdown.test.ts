import { expect, it } from 'vitest'
import { type AgentBlock, parseAgentMarkdown, splitAgentInline } from './agentMarkdown'

const paragraph = (text: string): AgentBlock => ({ kind: 'paragraph', text })

it.each<[string, AgentBlock[]]>([
  ['##Status', [{ kind: 'heading', level: 2, text: 'Status' }]],
  ['### Sites ', [{ kind: 'heading', level: 3, text: 'Sites' }]],
  ['###### Small', [{ kind: 'heading', level: 4, text: 'Small' }]],
  ['####### Seven', [paragraph('####### Seven')]],
  ['#', [paragraph('#')]],
  ['*word*', [paragraph('*word*')]],
  ['* word\n• other\n  - indented', [{ kind: 'bullets', items: ['word', 'other'] }, paragraph('  - indented')]],
  [
    '3) a\n7) b\n- c\n8) d',
    [
      {
        kind: 'numbered',
        items: [
          { marker: '3)', text: 'a' },
          { marker: '7)', text: 'b' },
        ],
      },
      { kind: 'bullets', items: ['c'] },
      { kind: 'numbered', items: [{ marker: '8)', text: 'd' }] },
    ],
  ],
  ['\n ----- \na\n\nb', [{ kind: 'rule' }, paragraph('a'), { kind: 'gap' }, paragraph('b')]],
  ['- - -', [{ kind: 'bullets', items: ['- -'] }]],
])('reads %j', (content, blocks) => expect(parseAgentMarkdown(content)).toEqual(blocks))

it('marks words inside a line, and leaves all other markup as it is', () => {
  expect(splitAgentInline('**a** b *c* `d` ** `` <b>e</b>')).toEqual([
    { style: 'bold', text: 'a' },
    { style: 'plain', text: ' b ' },
    { style: 'italic', text: 'c' },
    { style: 'plain', text: ' ' },
    { style: 'code', text: 'd' },
    { style: 'plain', text: ' ** `` <b>e</b>' },
  ])
})
