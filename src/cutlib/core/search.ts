import { finder, folded } from '../../base/core/find.js';
import type { Catalog } from './catalog.js';

type Found = Catalog['templates'];

/**
 * Returns the templates whose names and tags contain every word, from all categories. Only if there are none, the
 * names of the categories count, too.
 */
export function search({ templates, cats }: Pick<Catalog, 'templates' | 'cats'>, text: string): Found {
  const holds = finder(text);
  const holding = (more: (cat: string) => string): Found =>
    templates.filter(({ name, tags, cat }) => holds(folded([name, ...tags, more(cat)].join(' '))));
  const found = holding(() => '');
  if (found.length > 0) return found;
  return holding((cat) => cats.find(({ id }) => id === cat)?.label ?? '');
}
