import { FONTS } from '../../base/core/fonts.js';
import type { Catalog, TemplateField, Use } from './catalog.js';
import { normalizeField } from './fields.js';
import { kit, type TemplateKit } from './helpers.js';
import type { TemplateFile, TemplateRecord } from './template.js';
import { birthday } from './templates/birthday.js';
import { christmas } from './templates/christmas.js';
import { decals } from './templates/decals.js';
import { halloween } from './templates/halloween.js';
import { home } from './templates/home.js';
import { jewelry } from './templates/jewelry.js';
import { monogram } from './templates/monogram.js';
import { parents } from './templates/parents.js';
import { pets } from './templates/pets.js';
import { school } from './templates/school.js';
import { valentine } from './templates/valentine.js';
import { wedding } from './templates/wedding.js';

interface Category {
  id: string;
  label: string;
  file: TemplateFile;
}

/** The categories, in the order in which the catalog shows them. */
const CATS: readonly Category[] = [
  { id: 'christmas', label: 'Christmas & winter', file: christmas },
  { id: 'halloween', label: 'Halloween & fall', file: halloween },
  { id: 'valentine', label: "Valentine's Day", file: valentine },
  { id: 'parents', label: "Mother's & Father's Day", file: parents },
  { id: 'wedding', label: 'Wedding', file: wedding },
  { id: 'birthday', label: 'Birthday', file: birthday },
  { id: 'monogram', label: 'Monograms & names', file: monogram },
  { id: 'home', label: 'Home signs & quotes', file: home },
  { id: 'school', label: 'Teacher & school', file: school },
  { id: 'pets', label: 'Pets', file: pets },
  { id: 'decals', label: 'Mug, tumbler & car decals', file: decals },
  { id: 'jewelry', label: 'Earrings & keychains', file: jewelry },
];

export const USES: Readonly<Record<Use, string>> = {
  vinyl: 'Vinyl decal',
  paper: 'Cardstock or paper',
  layered: 'Layered vinyl or cardstock',
  laser: 'Laser: wood or acrylic',
  any: 'Vinyl, cardstock or laser',
};

/** A template with all defaults applied. */
export interface Template extends TemplateRecord {
  cat: string;
  tags: readonly string[];
  use: Use;
  size: number;
  min: number;
  max: number;
  fields: readonly TemplateField[];
}

function normalize(record: TemplateRecord, cat: string): Template {
  const size = record.size ?? 100;
  return {
    ...record,
    cat,
    tags: record.tags ?? [],
    use: record.use ?? 'any',
    size,
    min: record.min ?? Math.max(20, Math.round(0.4 * size)),
    max: record.max ?? Math.min(600, Math.round(4 * size)),
    fields: record.fields.map((field) => normalizeField(field, record.id)),
  };
}

/** Reads the template files. Throws if one contains an invalid template. */
export function readTemplates(cats: readonly Category[] = CATS, tools: TemplateKit = kit): Template[] {
  const seen = new Set<string>();
  return cats.flatMap(({ id: own, file }) =>
    file(tools).map((record) => {
      const { id, cat = own } = record;
      if (!/^[a-z0-9-]{3,48}$/.test(id) || seen.has(id)) {
        throw new Error(`cutlib: bad or repeated template id ${id}`);
      }
      seen.add(id);
      if (!cats.some((known) => known.id === cat)) throw new Error(`cutlib: bad category for ${id}`);
      return normalize(record, cat);
    }),
  );
}

let templates: readonly Template[] | undefined;

export function load(): readonly Template[] {
  return (templates ??= readTemplates(CATS));
}

export function get(id: string): Template | undefined {
  return load().find((template) => template.id === id);
}

export function catalog(): Catalog {
  const loaded = load();
  return {
    cats: CATS.map(({ id, label }) => ({ id, label, count: loaded.filter((t) => t.cat === id).length })),
    fonts: FONTS.map(({ id, label }) => ({ id, label })),
    uses: USES,
    templates: loaded.map(({ id, cat, name, tags, use, pieces = 0, size, min, max, note = '', fields }) => ({
      id,
      cat,
      name,
      tags,
      use,
      pieces,
      size,
      min,
      max,
      note,
      fields,
    })),
  };
}
