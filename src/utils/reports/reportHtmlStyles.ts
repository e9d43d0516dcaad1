/** The sheet is 40 px wider on each side than its text, which the headings of the report text count on. */
export const REPORT_STYLES = `
@page { size: letter; margin: 0.6in; }
* { box-sizing: border-box; -webkit-print-color-adjust: exact; print-color-adjust: exact; }
body { margin: 0; padding: 32px 16px; background: #e9edf4; color: #334155; font: 13px/1.6 -apple-system, 'Segoe UI', Roboto, Helvetica, Arial, sans-serif; overflow-wrap: anywhere; }
main { max-width: 816px; margin: 0 auto; padding: 40px; overflow: hidden; background: #fff; border-radius: 6px; box-shadow: 0 12px 40px -12px rgb(2 6 23 / 0.3); }
p, dl, dd, h1, h2, figure { margin: 0; }
/* A name written from right to left must not turn the words around it. */
b { unicode-bidi: isolate; font-weight: 700; color: #0f172a; }
header { display: flex; align-items: center; gap: 14px; padding-bottom: 20px; }
header > img { max-width: 160px; object-fit: contain; }
.agency { font-size: 19px; line-height: 1.3; font-weight: 800; color: #0f172a; }
.brand { display: flex; flex-shrink: 0; align-items: center; gap: 8px; white-space: nowrap; font-size: 10px; font-weight: 700; letter-spacing: 0.2em; text-transform: uppercase; color: #0e7490; }
.brand img { width: 24px; height: 24px; border-radius: 6px; }
div + .brand { margin-left: auto; }
h1 { font-size: 27px; line-height: 1.25; font-weight: 800; letter-spacing: 0.01em; text-transform: uppercase; color: #0f172a; }
.place { color: #64748b; }
dt, .label, th { font-size: 10px; font-weight: 700; letter-spacing: 0.08em; text-transform: uppercase; color: #64748b; }
.place + .figures { margin-top: 18px; }
.figures { display: grid; grid-template-columns: repeat(4, 1fr); border: 1px solid #dbe2ea; border-radius: 8px; }
.figures div { padding: 14px 16px; }
.figures div + div { border-left: 1px solid #dbe2ea; }
.figures dd { font-size: 21px; line-height: 1.4; font-weight: 800; color: #0f172a; white-space: nowrap; }
.facts { display: grid; grid-template-columns: 1fr 1fr; column-gap: 24px; margin-top: 10px; }
.facts div { padding: 10px 16px; border-bottom: 1px solid #e9edf4; }
.facts div:nth-last-child(-n + 2) { border-bottom: 0; }
.facts dd { font-size: 14px; font-weight: 600; color: #0f172a; }
.good, b.good { color: #047857 !important; }
.warn, b.warn, .warn b { color: #b45309 !important; }
.bad, b.bad { color: #b91c1c !important; }
.na { color: #64748b !important; }
section > h2 { break-after: avoid; margin: 28px -40px 14px; padding: 10px 40px; border-left: 4px solid #06b6d4; background: #0f172a; color: #fff; font-size: 10px; font-weight: 800; letter-spacing: 0.14em; text-transform: uppercase; }
.text { margin-top: 8px; line-height: 1.7; }
.text h2, .text h3 { break-after: avoid; }
/* The line breaks after blocks would only leave gaps. */
.text h2 + br, .text h3 + br, .text div + br, .text > p:first-child > br:first-child { display: none; }
/* A list that follows a line of text. */
.text br + div { margin-top: 6px; }
.tiles { display: flex; flex-wrap: wrap; gap: 10px; }
.tiles div { flex: 1 1 110px; padding: 12px; border: 1px solid #dbe2ea; border-radius: 8px; text-align: center; font-size: 11px; color: #64748b; }
.tiles b { display: block; font-size: 24px; line-height: 1.3; }
table { width: 100%; border-collapse: collapse; }
th, td { padding: 8px 10px 8px 0; border-bottom: 1px solid #e9edf4; text-align: left; }
/* Words may break anywhere, so many rounds would squeeze the names to one letter a line. */
td:first-child { min-width: 120px; }
th { white-space: nowrap; }
td + td { white-space: nowrap; }
td .good, td .warn, td.warn { font-weight: 700; }
tr, article, figure { break-inside: avoid; }
table + p { margin-top: 12px; }
.badge { padding: 2px 8px; border-radius: 99px; font-size: 10px; font-weight: 700; }
.badge.cyan { background: #cffafe; color: #155e75; }
.badge.amber { background: #fef3c7; color: #92400e; }
.badge.green { background: #d1fae5; color: #065f46; }
.line { display: flex; gap: 10px; }
time { margin-left: auto; color: #64748b; white-space: nowrap; }
article p { white-space: pre-line; }
.incident { margin-bottom: 12px; padding: 14px 16px; border: 1px solid #dbe2ea; border-radius: 8px; }
.incident .label { margin-top: 10px; }
.incident .media { grid-template-columns: repeat(5, minmax(0, 1fr)); margin-top: 12px; gap: 10px; }
.line > span { color: #64748b; }
.activity { display: grid; grid-template-columns: 100px 1fr auto; gap: 12px; margin-bottom: 6px; padding: 2px 0 2px 14px; border-left: 3px solid #94a3b8; font-size: 12px; }
.activity .line { display: contents; }
.activity time { order: 1; }
.activity.red { border-color: #dc2626; }
.activity.amber { border-color: #f59e0b; }
.activity.cyan { border-color: #06b6d4; }
.activity.green { border-color: #10b981; }
.media { display: grid; grid-template-columns: repeat(4, minmax(0, 1fr)); gap: 14px; }
figure img, .video, .missing { display: block; width: 100%; aspect-ratio: 4 / 3; border-radius: 6px; object-fit: cover; }
figcaption { margin-top: 6px; font-size: 11px; line-height: 1.45; }
.missing { display: grid; place-items: center; background: #e9edf4; color: #64748b; font-size: 11px; }
.video { position: relative; display: flex; flex-direction: column; align-items: center; justify-content: center; background: #0f172a; color: #fff; }
.video span { font-size: 24px; }
.video b { color: #fff; font-size: 10px; letter-spacing: 0.14em; }
.video a { color: #67e8f9; }
.video figcaption { position: absolute; inset: 0 0 auto; padding: 6px 10px; }
footer { display: grid; grid-template-columns: 1fr auto 1fr; gap: 16px; margin-top: 36px; padding-top: 14px; border-top: 1px solid #dbe2ea; font-size: 10px; color: #64748b; }
footer span:nth-child(2) { text-align: center; }
footer b { font-size: 8px; letter-spacing: 0.1em; text-transform: uppercase; color: #64748b; }
footer span:last-child { text-align: right; }
@media screen and (max-width: 640px) {
  body { padding: 0; }
  main { border-radius: 0; }
  .figures { grid-template-columns: 1fr 1fr; }
  .figures div:nth-child(3) { border-left: 0; }
  .figures div:nth-child(n + 3) { border-top: 1px solid #dbe2ea; }
  .activity { grid-template-columns: 1fr auto; gap: 0 12px; }
  .activity time { order: 0; }
  .media, .incident .media { grid-template-columns: repeat(2, minmax(0, 1fr)); }
  header { flex-wrap: wrap; }
  div + .brand { margin-left: 0; }
  /* Each checkpoint over its visits. */
  table, tbody { display: block; }
  thead { display: none; }
  tr { display: flex; flex-wrap: wrap; gap: 2px 14px; padding: 8px 0; border-bottom: 1px solid #e9edf4; }
  td { padding: 0; border: 0; }
  td:first-child { width: 100%; }
  footer { grid-template-columns: 1fr; }
  footer span, footer span:last-child { text-align: center; }
}
@media print {
  body { padding: 0; background: #fff; }
  main { max-width: none; zoom: 0.9; padding: 0 40px; overflow: visible; border-radius: 0; box-shadow: none; }
}
`
