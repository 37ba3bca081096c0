import type { Sheet } from '../sheet.js';
import { fmt, HEX, pathData } from './format.js';

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** Escapes text for an attribute or a comment. A comment must not contain two hyphens in a row. */
export function escXml(text: string): string {
  return text.replace(/[&<>"]/g, (c) => ENTITIES[c]).replace(/-(?=-)/g, '- ');
}

/**
 * Returns an SVG that cutting software opens at its true size: one unit is one millimeter. Each color is one group
 * with one path, and the file must not contain anything else.
 */
export function svg(sheet: Sheet, { note = 'Made with Pelmora (Cut-file library).' } = {}): string {
  const [w, h] = [fmt(sheet.W), fmt(sheet.H)];
  const lines = [
    '<?xml version="1.0" encoding="UTF-8" standalone="no"?>',
    `<svg xmlns="http://www.w3.org/2000/svg" version="1.1" width="${w}mm" height="${h}mm" viewBox="0 0 ${w} ${h}">`,
    `  <!-- ${escXml(note)} Sizes are in millimeters: 1 unit = 1 mm. -->`,
  ];
  for (const layer of sheet.layers) {
    const d = pathData(layer.rings);
    if (!d) continue;
    const color = HEX.test(layer.color) ? layer.color.toLowerCase() : '#000000';
    lines.push(
      `  <g id="${escXml(layer.id)}" fill="${color}" fill-rule="evenodd" stroke="none">`,
      `    <path fill="${color}" d="${d}"/>`,
      '  </g>',
    );
  }
  return [...lines, '</svg>', ''].join('\n');
}
