export const SITE_REPORT_STYLES = `
@page { size: letter; margin: 0.6in 0.7in; }
* { box-sizing: border-box; -webkit-print-color-adjust: exact; print-color-adjust: exact; }
body { margin: 0; padding: 28px 16px; background: #e9edf4; color: #334155; font: 11px/1.5 -apple-system, 'Segoe UI', Roboto, Helvetica, Arial, sans-serif; overflow-wrap: anywhere; }
main { max-width: 1040px; margin: 0 auto; padding: 36px 40px; background: #fff; border: 1px solid #dbe2ea; border-radius: 8px; box-shadow: 0 12px 40px -12px rgb(2 6 23 / 0.3); }
p, dl, dd, ul, h1, h2, h3, h4, figure { margin: 0; padding: 0; }
ul { list-style: none; }
/* A name written from right to left must not turn the words around it. */
b { unicode-bidi: isolate; color: #0f172a; }
header { display: flex; align-items: center; gap: 14px; padding-bottom: 14px; border-bottom: 3px solid #0891b2; }
header > img { max-width: 160px; object-fit: contain; }
.agency { font-size: 17px; line-height: 1.3; font-weight: 800; color: #0f172a; }
.brand { display: flex; align-items: center; gap: 8px; margin-left: auto; font-size: 9px; font-weight: 700; letter-spacing: 0.2em; text-transform: uppercase; color: #0e7490; }
.brand img { border-radius: 6px; }
.title { display: flex; gap: 14px; padding-top: 16px; }
h1 { font-size: 22px; line-height: 1.2; font-weight: 800; color: #0f172a; }
.site { margin-left: auto; text-align: right; }
.site b { font-size: 14px; }
.tag { display: inline-block; padding: 1px 8px; border: 1px solid #dbe2ea; border-radius: 99px; background: #f8fafc; font-size: 10px; font-weight: 600; color: #475569; white-space: nowrap; }
.tag.cyan { border-color: #a5f3fc; background: #ecfeff; color: #0e7490; }
.tag.amber { border-color: #fde68a; background: #fffbeb; color: #92400e; }
.period { display: flex; justify-content: space-between; gap: 12px; padding: 10px 0 16px; color: #64748b; }
.period b { font-size: 12px; }
.figures { display: grid; grid-auto-flow: column; grid-auto-columns: 1fr; gap: 1px; overflow: hidden; border: 1px solid #dbe2ea; border-radius: 8px; background: #dbe2ea; break-inside: avoid; }
.figures + .figures { margin-top: 8px; }
.figures div { padding: 10px 14px; background: #fff; }
dt, th, h4 { font-size: 9px; font-weight: 700; letter-spacing: 0.08em; text-transform: uppercase; color: #64748b; }
dd { font-size: 20px; line-height: 1.35; font-weight: 800; color: #0f172a; font-variant-numeric: tabular-nums; }
.high { color: #059669 !important; }
.mid { color: #d97706 !important; }
.low { color: #dc2626 !important; font-weight: 700; }
.orange { color: #ea580c !important; }
.quiet { color: #64748b !important; }
h2 { margin: 24px 0 10px; font-size: 13px; font-weight: 800; color: #0f172a; break-after: avoid; }
table { width: 100%; border-collapse: collapse; font-variant-numeric: tabular-nums; }
th, td { padding: 6px 8px 6px 0; border-bottom: 1px solid #e9edf4; text-align: left; vertical-align: top; }
th { overflow-wrap: normal; }
th + th, td + td { text-align: right; }
tr, figure, .shift { break-inside: avoid; }
.total td { border-top: 2px solid #cbd5e1; border-bottom: 0; font-weight: 700; color: #0f172a; }
.score { padding: 1px 7px; border-radius: 99px; background: #f1f5f9; font-weight: 700; }
.card { margin-bottom: 8px; padding: 10px 14px; border: 1px solid; border-left-width: 4px; border-radius: 6px; }
.card h3 { font-size: 11px; color: #0f172a; break-after: avoid; }
.card li { padding-top: 3px; break-inside: avoid; }
.card.cyan { border-color: #67e8f9; background: #ecfeff; }
.card.amber { border-color: #fcd34d; background: #fffbeb; }
.day { margin-bottom: 12px; padding-bottom: 4px; border-bottom: 1px solid #dbe2ea; }
.day h3 { display: flex; flex-wrap: wrap; align-items: center; gap: 6px; padding: 6px 10px; border-radius: 6px; background: #f1f5f9; font-size: 12px; color: #0f172a; break-after: avoid; }
.day h3 .tag { background: #fff; }
.day h3 .tag:first-of-type { margin-left: auto; }
.officers { padding: 6px 10px 2px; break-after: avoid; }
.shift { display: flex; gap: 14px; padding: 2px 10px; break-after: avoid; }
.shift b { min-width: 140px; }
/* A day without entries would drag the next one along. */
.day > :last-child { break-after: auto; }
.day h4 { padding: 8px 10px 4px; break-after: avoid; }
.events { font-size: 9.5px; line-height: 1.3; }
.events td { padding: 1.5px 8px; border: 0; text-align: left; }
.events td:first-child { width: 66px; border-left: 3px solid #cbd5e1; white-space: nowrap; }
.events td:nth-child(2) { width: 92px; }
.events .incident td { background: #fef2f2; }
.events .alert td { background: #fffbeb; }
.events .incident td:first-child { border-color: #dc2626; }
.events .alert td:first-child { border-color: #d97706; }
.events .scan td:first-child { border-color: #06b6d4; }
.events .observation td:first-child { border-color: #059669; }
.scans { margin: 4px 0 8px; font-size: 9.5px; line-height: 1.3; }
.scans tbody { break-inside: avoid; border-bottom: 1px solid #e9edf4; }
.scans th, .scans td { padding: 1.5px 4px 1.5px 10px; border: 0; text-align: left; }
.scans th { padding-block: 4px; font-size: 8px; }
.scans tbody tr:first-child td { padding-top: 4px; }
.scans tbody tr:last-child td { padding-bottom: 4px; }
.scans :is(td, th):nth-child(1), .scans :is(td, th):nth-child(2) { width: 16%; }
.scans :is(td, th):nth-child(3) { width: 54px; text-align: right; }
.scans span { display: inline-block; margin-right: 2px; white-space: nowrap; }
.badge { padding: 0 6px; border-radius: 4px; background: #f1f5f9; font-size: 8px; font-weight: 700; letter-spacing: 0.04em; text-transform: uppercase; color: #475569; white-space: nowrap; }
.badge.incident { background: #fee2e2; color: #991b1b; }
.badge.alert { background: #fef3c7; color: #92400e; }
.badge.scan { background: #cffafe; color: #155e75; }
.badge.observation { background: #d1fae5; color: #065f46; }
.evidence { display: grid; grid-template-columns: 1fr 1fr; gap: 10px 22px; }
figure { overflow: hidden; border: 1px solid #dbe2ea; border-radius: 8px; }
figure img, .video { display: block; width: 100%; aspect-ratio: 4 / 3; object-fit: cover; background: #f1f5f9; }
.video { position: relative; display: grid; place-items: center; background: #0f172a; color: #cbd5e1; }
.video > * { grid-area: 1 / 1; }
.video i { align-self: end; margin-bottom: 10%; font-size: 22px; font-style: normal; color: #fff; }
figcaption { display: grid; gap: 1px; padding: 6px 12px; font-size: 10px; line-height: 1.35; }
figcaption a { color: #0e7490; font-weight: 600; }
footer { display: flex; justify-content: space-between; gap: 16px; margin-top: 28px; padding-top: 10px; border-top: 1px solid #dbe2ea; font-size: 9px; color: #64748b; break-before: avoid; break-inside: avoid; }
/* These sizes are for paper. */
@media screen { main { zoom: 1.3; } }
/* Only for screens: a sheet of paper is no wider. */
@media screen and (max-width: 768px) {
  body { padding: 0; }
  main { padding: 20px 16px; border: 0; border-radius: 0; }
  .title, .period, footer { flex-direction: column; align-items: flex-start; }
  .site { margin: 0; text-align: left; }
  .figures { grid-auto-flow: row; grid-template-columns: 1fr 1fr; }
  .figures div:last-child:nth-child(odd) { grid-column: span 2; }
  .evidence { grid-template-columns: 1fr; }
  .shift { flex-wrap: wrap; }
  .scroll { overflow-x: auto; }
  .scroll table { min-width: 560px; }
  .events td:first-child { white-space: normal; }
  .events td:nth-child(2) { width: auto; }
}
@media print {
  figure > img + figcaption a { display: none; }
  body { padding: 0; background: #fff; }
  main { max-width: none; padding: 0; border: 0; border-radius: 0; box-shadow: none; }
}
`
