import { leftOut } from '../../base/core/lettering.js';
import { plainLetters } from '../../base/core/plain_letters.js';
import { HEX, MM_PER_INCH } from './cut2d/format.js';
import { complete } from './fields.js';
import { bbox, scale, toRings, type Box } from './geom.js';
import { kit, type DesignLayer, type SetWords } from './helpers.js';
import { get, type Template } from './library.js';
import { widenThinParts, limitsOf, type Widened, type Limits } from './making.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { Sheet, SheetLayer } from './sheet.js';
import type { Use, Values } from './catalog.js';

/** Empty margin around the design, in mm. */
export const MARGIN = 1;
const SCRIPTS = new Set(['great-vibes', 'pacifico', 'lobster']);

/** A template filled in with a customer's values. */
export interface DesignSheet extends Sheet {
  /** The design's width and height in mm, without the margin. */
  size: [w: number, h: number];
  title: string;
  /** Name of the cut files, without the extension. */
  base: string;
  values: Values;
  template: string;
  warnings: string[];
  /** The smallest piece or hole, in mm², that any of its layers may have. */
  speck: number;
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
  const missing = leftOut(typed(template, values));
  if (drawn.length === 0) throw new PlainError(`Type something in the boxes first. ${missing}`.trim());

  const wanted = size !== undefined && Number.isFinite(size) && size > 0 ? size : template.size;
  const longest = Math.min(template.max, Math.max(template.min, wanted));
  const { made, k } = make(drawn, template.use, longest);
  const box = boxOf(made);
  // Widened lines may make the design slightly larger, so bring it back to its size.
  const fit = longest / Math.max(box.w, box.h);
  const layers = made
    .map(({ name, color, shape, limits }, i): SheetLayer => ({
      id: `layer-${i + 1}-${slug(name)}`,
      name,
      color: HEX.test(color) ? color.toLowerCase() : '#222222',
      rings: toRings(shape, limits.speck, fit, MARGIN - box.x * fit, MARGIN - box.y * fit),
    }))
    .filter((layer) => layer.rings.length > 0);
  if (layers.length === 0) {
    throw new PlainError('That came out too small to cut. Make it bigger or use shorter words.');
  }

  return {
    W: sheetSide(box.w * fit),
    H: sheetSide(box.h * fit),
    layers,
    size: [tenths(box.w * fit), tenths(box.h * fit)],
    title: template.name,
    base: baseName(template, values),
    values,
    template: template.id,
    speck: Math.min(...made.map(({ limits }) => limits.speck)),
    warnings: [...(missing ? [missing] : []), ...warnings(kit.notes, made, made.at(-1)!.limits, k)],
  };
}

export interface MadeLayer extends DesignLayer, Widened {
  limits: Limits;
}

/** Scales the layers to their final size in mm, and widens what would be too thin to cut. */
export function make(
  drawn: readonly DesignLayer[],
  use: Use,
  longest: number,
): { made: MadeLayer[]; k: number } {
  const box = boxOf(drawn);
  const k = longest / Math.max(box.w, box.h);
  const made = drawn.map((layer, i): MadeLayer => {
    const limits = limitsOf(use, i, layer.cut);
    return { ...layer, ...widenThinParts(scale(layer.shape, k), limits), limits };
  });
  return { made, k };
}

const boxOf = (layers: readonly DesignLayer[]): Box => bbox(layers.flatMap(({ shape }) => shape));

const tenths = (mm: number): number => Math.round(mm * 10) / 10;

/**
 * Returns the length of one side of the sheet, rounded up to 0.01 mm. Floating-point sums can be slightly above a
 * whole number, so a little is subtracted first.
 */
function sheetSide(mm: number): number {
  return Math.ceil((mm + 2 * MARGIN) * 100 - 1e-6) / 100;
}

function typed({ fields }: Template, values: Values): string {
  return fields.flatMap(({ type, key }) => (type === 'text' ? [values[key]] : [])).join(' ');
}

function warnings(
  words: readonly SetWords[],
  made: readonly MadeLayer[],
  limits: Limits,
  k: number,
): string[] {
  const found: string[] = [];
  const leftOutEntries = words.flatMap((set) => set.over ?? []);
  if (leftOutEntries.length > 0) found.push(`There is no room left for ${leftOutEntries.join(', ')}.`);
  if (words.some(({ smallestPiece }) => smallestPiece * k * k < limits.speck)) {
    found.push(
      'Some dots or accents are too small to cut and were left out. Make it bigger or use fewer letters.',
    );
  }
  const small = words
    .flatMap(({ fitted }) => fitted ?? [])
    .filter(({ h, font }) => h * k < limits.words[SCRIPTS.has(font) ? 1 : 0] - 0.05)
    .map(({ h }) => h * k);
  if (small.length > 0) {
    const height = Math.min(...small);
    const inches = (height / MM_PER_INCH).toFixed(2);
    found.push(
      `Some words come out only ${tenths(height)} mm (${inches} in) tall. Use fewer letters or make it bigger so they cut cleanly.`,
    );
  } else if (made.some(({ thin }) => thin)) {
    found.push(
      words.length > 0
        ? 'Some lines of the letters come out very thin. Make it bigger or pick bolder letters so they cut cleanly.'
        : 'Some lines come out very thin. Make it bigger so they cut cleanly.',
    );
  }
  return found;
}

function baseName({ fields, name }: Template, values: Values): string {
  const words = fields.find(({ type, key }) => type === 'text' && values[key] !== '');
  const numbers = fields.filter(({ type }) => type === 'number');
  const parts = [...(words ? [words] : []), ...numbers].map(({ key }) => values[key]);
  return slug(plainLetters([...parts, name].join(' ')), 40);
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
