import type { LibraryPart, PartsCatalogue } from './catalogue.js';

/** One tile of the Library: a design, a part for a figure, or a shape to start with. */
export interface Ware {
  id: string;
  name: string;
  /** The id of its shelf. */
  shelf: string;
  sub: string | null;
  about: string;
  /** The color of the tile until its picture is loaded. */
  color: string;
  thumb: boolean;
  /** Left out for a shape to start with. */
  part?: LibraryPart;
}

export interface Shelf {
  id: string;
  label: string;
  group: 'designs' | 'figure' | 'starters';
  subs: readonly { label: string; count: number }[];
  wares: readonly Ware[];
}

const ON_FIGURE: Record<string, string> = {
  wear: 'Goes onto your figure and fits its body.',
  attach: 'Grows out of your figure, in the right place.',
  hold: "Goes into your figure's hand, which closes around it.",
  base: "Goes under your figure's feet.",
};

/** Arranges the catalogue into shelves, as the Library shows it. Empty categories are left out. */
export function shelves(catalogue: PartsCatalogue): Shelf[] {
  const by = <T extends { cat: string }>(all: readonly T[]) => {
    const found = new Map<string, T[]>();
    for (const one of all) found.set(one.cat, [...(found.get(one.cat) ?? []), one]);
    return found;
  };
  const parts = by(catalogue.parts);
  const starters = by(catalogue.starters ?? []);
  return [
    ...catalogue.categories.map(({ id, label, subs, group }): Shelf => {
      const shelf = `p:${id}`;
      const wares = (parts.get(id) ?? []).map((part): Ware => ({
        id: part.id,
        name: part.name,
        shelf,
        sub: part.sub || null,
        about: part.blurb ?? ON_FIGURE[part.kind] ?? '',
        color: part.color,
        thumb: part.thumb,
        part,
      }));
      const counted = subs.map((sub) => ({ label: sub, count: wares.filter((w) => w.sub === sub).length }));
      return {
        id: shelf,
        label,
        group: group ?? 'figure',
        wares,
        subs: counted.filter(({ count }) => count > 0),
      };
    }),
    ...catalogue.starter_categories.map(({ id, label }): Shelf => {
      const shelf = `s:${id}`;
      const wares = (starters.get(id) ?? []).map((one): Ware => ({
        ...one,
        shelf,
        sub: null,
        about: 'A new model begins with it. Pose it, dress it, or shape it like clay.',
        color: '#d9b48f',
      }));
      return { id: shelf, label, group: 'starters', wares, subs: [] };
    }),
  ].filter(({ wares }) => wares.length > 0);
}
