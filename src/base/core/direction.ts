import { plainOf, type Block } from './markdown.js';

const FROM_RIGHT =
  /^\P{L}*[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/u;

/**
 * Whether a part of a text runs from right to left, as in Hebrew and Arabic. The first letter decides, as in any
 * editor.
 */
export function runsLeft(block: Block | undefined): boolean {
  switch (block?.kind) {
    case 'paragraph':
    case 'heading':
      return FROM_RIGHT.test(plainOf(block.runs));
    case 'list':
      return runsLeft(block.items[0]?.blocks[0]);
    case 'quote':
      return runsLeft(block.blocks[0]);
    case 'code':
      return FROM_RIGHT.test(block.text);
    case 'table':
      return FROM_RIGHT.test(block.rows.flat().map(plainOf).join(' '));
    default:
      return false;
  }
}
