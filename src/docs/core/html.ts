import { esc } from '../../base/core/esc.js';
import { plainOf, type Align, type Block, type Run } from '../../base/core/markdown.js';
import { htmlOf, sideOf, spans } from '../../base/core/markdown_html.js';
import { blocks } from './blocks.js';
import { fitTable, needsLandscape, PADDING } from './table_fit.js';

/** For Letter paper. The margins are in inches, the widths in points. */
export const MARGINS = { top: 0.6, bottom: 0.6, left: 0.7, right: 0.7 };
const WIDTH = 72 * (8.5 - MARGINS.left - MARGINS.right);
const LANDSCAPE_WIDTH = 72 * (11 - MARGINS.left - MARGINS.right);

const STYLE = `
body { margin: 0; font: 11pt/1.5 "Segoe UI", Arial, sans-serif; color: #1c1c1c; overflow-wrap: break-word; }
h1 { font-size: 18pt; } h2 { font-size: 14pt; } h3 { font-size: 12pt; }
h1, h2, h3 { margin: 14pt 0 4pt; line-height: 1.25; break-after: avoid; }
h1:first-child { margin-top: 0; }
p { margin: 0 0 8pt; orphans: 2; widows: 2; }
ul, ol { margin: 0 0 8pt; padding-inline-start: 18pt; }
li { margin-bottom: 3pt; }
li :is(ul, ol) { margin: 3pt 0 0; }
blockquote { margin: 0 0 8pt; padding-inline-start: 10pt; border-inline-start: 2pt solid #ccc; }
pre { margin: 0 0 8pt; font: inherit; white-space: pre-wrap; }
code { font: inherit; }
hr { border: 0; border-top: 1px solid #ccc; margin: 12pt 0; }
table { border-collapse: collapse; margin: 4pt 0 12pt; width: 100%; table-layout: fixed; }
th, td { border: 1px solid #ccc; padding: 0.35em ${PADDING}em; vertical-align: top; text-align: start; overflow-wrap: anywhere; }
tr { break-inside: avoid; }
.subtitle { font-size: 9pt; color: #666; margin-bottom: 14pt; }
.amount { white-space: nowrap; }
.center { text-align: center; } .right { text-align: end; }`;

/** Whether a text needs landscape pages, because its widest table would be hard to read otherwise. */
export const isLandscape = (text: string): boolean => needsLandscape(blocks(text), WIDTH);

/** Returns a complete page to print. Its security policy only allows its own styles, so it can't load anything. */
export function toHtml(title: string, text: string, subtitle: string): string {
  const parsed = blocks(text);
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">
<title>${esc(title)}</title>
<style>${STYLE}</style>
</head>
<body>
${subtitle ? `<p class="subtitle">${esc(subtitle)}</p>\n` : ''}${bodyOf(parsed, needsLandscape(parsed, WIDTH) ? LANDSCAPE_WIDTH : WIDTH)}
</body>
</html>
`;
}

const bodyOf = (all: readonly Block[], width: number): string =>
  htmlOf(all, {
    heading: (level) => Math.min(level, 3),
    table(table) {
      const {
        align,
        rows: [head = [], ...rows],
      } = table;
      const row = (tag: string, cells: Run[][]) => `<tr>${cellsOf(tag, cells, align)}</tr>`;
      const { shares, size } = fitTable([head, ...rows], width);
      return `<table${sideOf(table)} style="font-size: ${size}pt">${columns(shares)}<thead>${row('th', head)}</thead><tbody>${rows.map((cells) => row('td', cells)).join('')}</tbody></table>`;
    },
  });

/**
 * Sets the widths of a table's columns. If the browser chose them, one long link would push the last columns off the
 * page or break all words.
 */
const columns = (shares: readonly number[]): string =>
  `<colgroup>${shares.map((share) => `<col style="width: ${(100 * share).toFixed(1)}%">`).join('')}</colgroup>`;

function cellsOf(tag: string, cells: Run[][], align: Align[]): string {
  return cells
    .map((cell, i) => {
      const amount = /^(?=.{0,15}\d)[^\p{L} ]{1,16}$/u.test(plainOf(cell)) ? ' amount' : '';
      return `<${tag} class="${align[i]}${amount}">${spans(cell)}</${tag}>`;
    })
    .join('');
}
