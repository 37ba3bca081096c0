import { DEFAULT_FONT, FONT_IDS } from '../../base/core/fonts.js';
import { isRecord } from '../../base/core/result.js';
import { UNSEEN } from '../../base/core/unseen.js';
import type { TemplateField, Values } from './catalog.js';
import type { FieldRecord } from './template.js';

const clamp = (n: number, min: number, max: number): number => Math.min(max, Math.max(min, n));

/** Applies the defaults to a field of the template `id`. Throws if the field is invalid. */
export function normalizeField(field: FieldRecord, id: string): TemplateField {
  const { key, label, hint = '', optional = false, type = 'text' } = field;
  if (!/^[a-z][a-z0-9_]{0,15}$/.test(key)) throw new Error(`cutlib: bad field key in ${id}`);
  const base = { key, label, optional, hint };
  switch (type) {
    case 'text': {
      const max = clamp(Math.trunc(field.max ?? 0) || 20, 1, 60);
      return { ...base, type, def: String(field.def ?? ''), max };
    }
    case 'font':
      return { ...base, type, def: fontOr(field.def, DEFAULT_FONT) };
    case 'choice': {
      const { options = [] } = field;
      if (options.length === 0) throw new Error(`cutlib: choice without options in ${id}`);
      const def = options.find(([value]) => value === field.def) ?? options[0];
      return { ...base, type, def: def[0], options };
    }
    case 'number': {
      const { min = 0, max = 99 } = field;
      return { ...base, type, def: clamp(Number(field.def ?? min), min, max), min, max };
    }
    default:
      throw new Error(`cutlib: bad field type in ${id}`);
  }
}

/**
 * Returns a value for every field. Nothing that a customer sends is rejected: an invalid value is replaced with the
 * default or the nearest bound.
 */
export function complete(fields: readonly TemplateField[], input: unknown): Values {
  const given = isRecord(input) ? input : {};
  return Object.fromEntries(
    fields.map((field) => [
      field.key,
      valueOf(field, Object.hasOwn(given, field.key) ? given[field.key] : undefined),
    ]),
  );
}

function valueOf(field: TemplateField, raw: unknown): string | number {
  switch (field.type) {
    case 'text': {
      const words = cleanWords(raw === undefined ? field.def : String(raw ?? ''), field.max);
      return words || (field.optional ? '' : field.def);
    }
    case 'font':
      return fontOr(raw, field.def);
    case 'choice':
      return field.options.find(([value]) => value === raw)?.[0] ?? field.def;
    case 'number': {
      const n = Math.round(Number(raw)) + 0;
      return Number.isFinite(n) ? clamp(n, field.min, field.max) : field.def;
    }
  }
}

/** Removes invisible characters, which can reverse or hide text. */
function cleanWords(text: string, max: number): string {
  // Soft hyphens and word joiners are inside words. Replacing them with a space would split the word.
  const whole = text.normalize('NFC').replace(/[\u00AD\u2060]/g, '');
  const line = whole.replace(UNSEEN, ' ').replace(/\s+/g, ' ').trim();
  return [...line].slice(0, max).join('');
}

function fontOr(id: unknown, other: string): string {
  return typeof id === 'string' && FONT_IDS.has(id) ? id : other;
}
