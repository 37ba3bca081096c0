import { unesc } from '../../../base/core/esc.js';
import { without } from '../../../base/core/without.js';

const BREAKS = /<(?:\/(?:p|div|li|h[1-6]|section|article|tr|br)|br)\b[^<>]*>/gi;

/** Converts a web page to plain text. Every step takes linear time, so that no page can freeze Pelmora. */
export function textOf(html: string): string {
  let rest = html;
  for (const name of ['script', 'style', 'noscript', 'svg', 'template'])
    rest = without(rest, new RegExp(`<${name}(?![\\w-])`, 'gi'), new RegExp(`</${name}\\s*>`, 'gi'));
  return unesc(
    without(rest, /<!--/g, /-->/g)
      .replace(BREAKS, '\n')
      .replace(/<[^<>]*>/g, ' '),
  )
    .replace(/[^\S\n]+/g, ' ')
    .replace(/ ?\n[ \n]*/g, '\n')
    .trim();
}
