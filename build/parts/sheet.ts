/*
 * Draws two kinds of grid picture and saves them as PNG. One pastes image files into cells and
 * lays a single SVG with all the names on top; the other builds the whole grid as SVG from path
 * data. Both fill rows from left to right and derive the height from the number of entries.
 */
import { existsSync } from 'node:fs';
import sharp from 'sharp';

const LABEL = 30;
const GAP = 10;

/** Saves one picture with all tiles and their names. */
export async function contactSheet(tiles: { name: string; file: string }[], size: number, out: string) {
  // With size 128 a row holds round(1536 / 138) = 11 tiles. Big tiles still get four to a row, and
  // a shorter list narrows the sheet.
  const across = Math.min(tiles.length, Math.max(4, Math.round(1536 / (size + GAP))));
  const place = (i: number) => ({
    left: GAP + (i % across) * (size + GAP),
    top: GAP + Math.floor(i / across) * (size + LABEL + GAP),
  });
  const width = GAP + across * (size + GAP);
  const height = GAP + Math.ceil(tiles.length / across) * (size + LABEL + GAP);
  const names = tiles.map(({ name }, i) => {
    const { left, top } = place(i);
    // Ampersands go first, because the replacement for < contains one itself.
    const safe = name.replace(/&/g, '&amp;').replace(/</g, '&lt;');
    return `<text x="${left + 4}" y="${top + size + 20}">${safe}</text>`;
  });
  const text = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"
    font-family="sans-serif" font-size="15" fill="#222a44">${names.join('')}</svg>`;
  // A missing file leaves its cell empty; i still counts all tiles, so the other pictures stay
  // above their names.
  const pictures = tiles.flatMap(({ file }, i) => (existsSync(file) ? [{ input: file, ...place(i) }] : []));
  await sharp({ create: { width, height, channels: 3, background: '#fffaf0' } })
    .composite([...pictures, { input: Buffer.from(text), left: 0, top: 0 }])
    .png()
    .toFile(out);
}

export interface Drawn {
  name: string;
  /** SVG path data, centered on (0, 0) and 46 units wide. */
  outline: string;
  lines: string;
}

export async function outlineSheet(drawn: Drawn[], out: string) {
  const across = 13;
  const cells = drawn.map(
    ({ name, outline, lines }, i) =>
      `<g transform="translate(${30 + (i % across) * 60} ${28 + Math.floor(i / across) * 68})">
      <path d="${outline}" fill="#1f6f70"/><path d="${lines}" fill="#fff"/>
      <text y="33" font-size="7" text-anchor="middle">${name}</text></g>`,
  );
  const high = Math.ceil(drawn.length / across) * 68;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${across * 60} ${high}" width="1560"
    font-family="sans-serif"><rect width="100%" height="100%" fill="#fff"/>${cells.join('')}</svg>`;
  await sharp(Buffer.from(svg)).png().toFile(out);
}
