import type { Catalog } from './catalog.js';

type Found = Catalog['templates'];

/**
 * The templates whose names and tags hold every word, in any category. Only when there are none do the categories'
 * own names count too.
 */
export function search({ templates, cats }: Pick<Catalog, 'templates' | 'cats'>, text: string): Found {
  const words = text.toLowerCase().split(/\s+/);
  const holding = (more: (cat: string) => string): Found =>
    templates.filter(({ name, tags, cat }) => {
      const all = [name, ...tags, more(cat)].join(' ').toLowerCase();
      return words.every((word) => all.includes(word));
    });
  const found = holding(() => '');
  if (found.length > 0) return found;
  return holding((cat) => cats.find(({ id }) => id === cat)?.label ?? '');
}
