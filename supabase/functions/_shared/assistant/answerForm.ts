/** What the app's chat can draw. */
export const ANSWER_FORM = `Write plain paragraphs, "#" headings, "-" or "1." items at the start of a line, **bold** and
*italic*. Never use tables, links, nested lists or code blocks.`
