/**
 * The makers' icons as SVG paths, because no computer has fonts with all of these characters. Each fills a box of 16
 * × 16. Paths after a `!` are filled, the others are lines.
 */
const SIGNS: Record<string, string> = {
  '◐': 'M8 2a6 6 0 1 0 0 12 6 6 0 0 0 0-12!M8 2a6 6 0 0 0 0 12z',
  '✎': 'M3 13l.8-3.2L11 2.6l2.4 2.4L6.2 12.2zM9.5 4.1l2.4 2.4',
  '▧': 'M2.5 2.5h11v11h-11zM2.5 8.5l5 5M2.5 3.5l10 10M7.5 2.5l6 6',
  '▦': 'M2.5 2.5h11v11h-11zM2.5 6.2h11M2.5 9.8h11M6.2 2.5v11M9.8 2.5v11',
  '⚱': 'M5.5 2h5M6 2c0 2-3 3-3 6.5C3 11 5 13 6 14h4c1-1 3-3 3-5.5C13 5 10 4 10 2',
  '▤': 'M2.5 2.5h11v11h-11zM2.5 6.2h11M2.5 9.8h11',
  '◯': 'M8 2a6 6 0 1 0 0 12 6 6 0 0 0 0-12',
  '✪': 'M8 1.8a6.2 6.2 0 1 0 0 12.4A6.2 6.2 0 0 0 8 1.8!M8 4l1.2 2.7 2.9.3-2.2 1.9.7 2.9L8 10.3l-2.6 1.5.7-2.9L3.9 7l2.9-.3z',
  '✦': '!M8 1l1.8 5.2L15 8l-5.2 1.8L8 15l-1.8-5.2L1 8l5.2-1.8z',
  'Ⓣ': 'M8 1.8a6.2 6.2 0 1 0 0 12.4A6.2 6.2 0 0 0 8 1.8M5.2 5.5h5.6M8 5.5v5.5',
  '✂': 'M4 2a2 2 0 1 0 0 4 2 2 0 0 0 0-4M4 10a2 2 0 1 0 0 4 2 2 0 0 0 0-4M5.7 5.2L14 11.5M5.7 10.8L14 4.5',
  '▣': 'M2.5 2.5h11v11h-11z!M5.5 5.5h5v5h-5z',
  '◈': 'M8 1.5L14.5 8 8 14.5 1.5 8z!M8 5l3 3-3 3-3-3z',
  '¤': 'M8 4.5a3.5 3.5 0 1 0 0 7 3.5 3.5 0 0 0 0-7M2.5 2.5l3 3M13.5 2.5l-3 3M2.5 13.5l3-3M13.5 13.5l-3-3',
  '◍': 'M8 2a6 6 0 1 0 0 12A6 6 0 0 0 8 2M5.5 3v10M8 2v12M10.5 3v10',
  '✚': '!M6 2h4v4h4v4h-4v4H6v-4H2V6h4z',
  '⫽': 'M3 13.5L8 2.5M8 13.5L13 2.5',
  '◓': 'M8 2a6 6 0 1 0 0 12A6 6 0 0 0 8 2!M2 8a6 6 0 0 1 12 0z',
  '≋': 'M2 5c2-2 4 2 6 0s4 2 6 0M2 8.5c2-2 4 2 6 0s4 2 6 0M2 12c2-2 4 2 6 0s4 2 6 0',
  '▥': 'M2.5 2.5h11v11h-11zM6.2 2.5v11M9.8 2.5v11',
  Ŧ: 'M3 3h10M8 3v10.5M5 8.5h6',
  '◇': 'M8 1.5L14.5 8 8 14.5 1.5 8z',
  '⌖': 'M8 4a4 4 0 1 0 0 8 4 4 0 0 0 0-8M8 1v5M8 10v5M1 8h5M10 8h5',
  '⧉': 'M2.5 5.5h8v8h-8zM5.5 5.5v-3h8v8h-3',
  '▲': '!M8 2l6.5 12h-13z',
  '☺': 'M8 2a6 6 0 1 0 0 12A6 6 0 0 0 8 2M5.2 9.5c1.2 2 4.4 2 5.6 0M6 5.8v1M10 5.8v1',
  '◫': 'M2.5 2.5h11v11h-11zM8 2.5v11',
  '★': '!M8 1.5l2 4.4 4.7.5-3.5 3.2 1 4.7L8 11.9l-4.2 2.4 1-4.7L1.3 6.4 6 5.9z',
  '⌂': 'M2 8l6-5.5L14 8M3.8 6.5v7h8.4v-7',
  '⊞': 'M2.5 2.5h11v11h-11zM8 2.5v11M2.5 8h11',
  '◩': 'M2.5 2.5h11v11h-11z!M2.5 2.5h11l-11 11z',
  '⤢': 'M3 13L13 3M8.5 3H13v4.5M7.5 13H3V8.5',
  '◆': '!M8 1.5L14.5 8 8 14.5 1.5 8z',
};
const CLOCK = 'M8 2.5a6 6 0 1 0 0 12 6 6 0 0 0 0-12M8 5.5v3.2l2 1.3M6 1h4';
const PICTURE = 'M8 11V3M4.8 6L8 2.8 11.2 6M2.5 10.5v3h11v-3';

function svg(drawing: string): string {
  const [lines = '', ...filled] = drawing.split('!');
  return `<svg viewBox="0 0 16 16" aria-hidden="true"><path d="${lines}" fill="none" stroke="currentColor" stroke-width="1.5" stroke-linejoin="round" stroke-linecap="round"/><path d="${filled.join('')}" fill="currentColor"/></svg>`;
}

export const signSvg = (icon = '◆'): string => svg(SIGNS[icon] ?? SIGNS['◆']!);
export const CLOCK_SVG = svg(CLOCK);
export const UPLOAD_SVG = svg(PICTURE);
