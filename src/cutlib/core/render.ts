import { plainLetters } from '../../base/core/plain_letters.js';
import { HEX, MM_PER_INCH } from './cut2d/format.js';
import { complete } from './fields.js';
import { bbox, toRings } from './geom.js';
import { frail } from './frail.js';
import { kit, type DesignLayer, type SetWords } from './helpers.js';
import { get, type Template } from './library.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { Sheet, SheetLayer } from './sheet.js';
import { unknown } from './text.js';
import type { Use, Values } from './catalog.js';

/** Empty sheet around the design, in mm. */
export const MARGIN = 1;
/** Pieces and holes smaller than this, in mm², can be neither cut nor weeded. */
export const MIN_AREA = 0.3;

const SCRIPTS = new Set(['great-vibes', 'pacifico', 'lobster']);

/** A template filled with a customer's words. */
export interface DesignSheet extends Sheet {
  /** The design's width and height in mm, without the margin. */
  size: [w: number, h: number];
  title: string;
  /** What the cut files are called. */
  base: string;
  values: Values;
  template: string;
  warnings: string[];
}

interface Wanted {
  /** The length of the design's longest side in mm. */
  size?: number;
}

export function render(id: string, input?: unknown, wanted?: Wanted): DesignSheet {
  const template = get(id);
  if (!template) throw new PlainError("That template isn't in the library.");
  return renderTemplate(template, input, wanted);
}

export function renderTemplate(template: Template, input?: unknown, { size }: Wanted = {}): DesignSheet {
  const values = complete(template.fields, input);
  kit.notes.length = 0;
  const drawn = template.build(values).filter((layer) => layer.shape.length > 0);
  const missing = leftOut(template, values);
  if (drawn.length === 0) throw new PlainError(['Type something in the boxes first.', ...missing].join(' '));

  const box = bbox(drawn.flatMap((layer) => layer.shape));
  const wanted = size !== undefined && Number.isFinite(size) && size > 0 ? size : template.size;
  const k = Math.min(template.max, Math.max(template.min, wanted)) / Math.max(box.w, box.h);
  const layers = drawn
    .map(({ name, color, shape }, i): SheetLayer => ({
      id: `layer-${i + 1}-${slug(name)}`,
      name,
      color: HEX.test(color) ? color.toLowerCase() : '#222222',
      rings: toRings(shape, MIN_AREA, k, MARGIN - box.x * k, MARGIN - box.y * k),
    }))
    .filter((layer) => layer.rings.length > 0);
  if (layers.length === 0) {
    throw new PlainError('That came out too small to cut. Make it bigger or use shorter words.');
  }

  return {
    W: sheetSide(box.w * k),
    H: sheetSide(box.h * k),
    layers,
    size: [tenths(box.w * k), tenths(box.h * k)],
    title: template.name,
    base: baseName(template, values),
    values,
    template: template.id,
    warnings: [...missing, ...warnings(kit.notes, drawn, template.use, k)],
  };
}

const tenths = (mm: number): number => Math.round(mm * 10) / 10;

/** Rounded up to the cut files' grid, but not for the last bit of a sum. */
function sheetSide(mm: number): number {
  return Math.ceil((mm + 2 * MARGIN) * 100 - 1e-6) / 100;
}

function leftOut({ fields }: Template, values: Values): string[] {
  const typed = fields.filter(({ type }) => type === 'text').map(({ key }) => values[key]);
  const signs = unknown(typed.join(''));
  return signs.length > 0 ? [`Left out, as no font here has it: ${signs.join(' ')}`] : [];
}

type FittedWords = NonNullable<SetWords['fitted']>;

function warnings(words: readonly SetWords[], drawn: readonly DesignLayer[], use: Use, k: number): string[] {
  const lost = words.some(({ least }) => least * k * k < MIN_AREA);
  const fitted = words.flatMap((word) => word.fitted ?? []);
  return [
    ...(lost
      ? ['Some dots or accents are too small to cut and were left out. Make it bigger or use fewer letters.']
      : []),
    ...(smallWords(fitted, use, k) ?? thinLines(fitted, drawn, use, k) ?? []),
  ];
}

/** How tall letters must be, in mm, to be cut cleanly. A laser engraves finer than a blade cuts. */
function leastHeight(use: Use, font: string): number {
  if (use === 'laser') return 2;
  return SCRIPTS.has(font) ? 5 : 3.5;
}

function smallWords(words: readonly FittedWords[], use: Use, k: number): string[] | undefined {
  const small = words.filter(({ h, font }) => h * k < leastHeight(use, font) - 0.05).map(({ h }) => h * k);
  if (small.length === 0) return undefined;
  const least = Math.min(...small);
  const inches = (least / MM_PER_INCH).toFixed(2);
  return [
    `Some words come out only ${tenths(least)} mm (${inches} in) tall. Use fewer letters or make it bigger so they cut cleanly.`,
  ];
}

/** What a blade can still follow, in mm. */
const THINNEST_LINE = 0.35;
/** A laser burns the hairlines of a script away. */
const HAIRLINE = 0.3;
/** Where a piece is narrower it tears, in mm. */
const THINNEST_PLACE = 0.4;
/** What a laser still engraves, in mm. */
export const ENGRAVED = 0.25;

function thinLines(
  words: readonly FittedWords[],
  layers: readonly DesignLayer[],
  use: Use,
  k: number,
): string[] | undefined {
  const thin = words.some(({ line, font }) =>
    use === 'laser' ? SCRIPTS.has(font) && line * k < HAIRLINE : line * k < THINNEST_LINE,
  );
  // Only words differ from one owner to the next: what the library draws has been looked at.
  const wall = use === 'laser' ? ENGRAVED : THINNEST_PLACE;
  if (!thin && !(words.length > 0 && layers.some(({ shape }) => frail(shape, wall / k)))) return undefined;
  return [
    'Some lines of the letters come out very thin. Make it bigger or pick bolder letters so they cut cleanly.',
  ];
}

function baseName(template: Template, values: Values): string {
  const words = template.fields.find((field) => field.type === 'text' && values[field.key] !== '');
  return slug(plainLetters(words ? `${values[words.key]} ${template.name}` : template.name), 40);
}

function slug(text: string, max = 24): string {
  const plain = text
    .normalize('NFD')
    .replace(/[\u0300-\u036F]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  return plain.slice(0, max).replace(/-$/, '') || 'layer';
}
