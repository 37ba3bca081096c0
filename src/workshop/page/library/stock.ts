import type { LibraryPart } from '../../../parts/core/catalogue.js';
import { shelves, type Shelf } from '../../../parts/core/shelves.js';
import { loadCatalogue } from '../../../parts/page/api.js';
import { redraw } from '../state.js';

/** What the Library has. Fetched by the first who asks; until then there is nothing. */
let all: readonly Shelf[] | null = null;
let parts = new Map<string, LibraryPart>();
export let missing = false;
let asked = false;

export function stock(): readonly Shelf[] | null {
  if (!all && !asked) {
    asked = true;
    missing = false;
    void loadCatalogue()
      .then((catalogue) => {
        all = shelves(catalogue);
        parts = new Map(catalogue.parts.map((part) => [part.id, part]));
      })
      .catch(() => (missing = true))
      .finally(redraw);
  }
  return all;
}

const RECENT = 'plm.library.recent';
const MOST = 12;

function recentIds(): string[] {
  try {
    return (JSON.parse(localStorage.getItem(RECENT) ?? '[]') as unknown[]).map(String);
  } catch {
    return [];
  }
}

export function used(id: string): void {
  const ids = [id, ...recentIds().filter((other) => other !== id)];
  localStorage.setItem(RECENT, JSON.stringify(ids.slice(0, MOST)));
}

/** What the owner used last, as a shelf of its own. */
export function recent(): Shelf | null {
  const wares = recentIds().flatMap(
    (id) => all?.flatMap((shelf) => shelf.wares.filter((w) => w.id === id)) ?? [],
  );
  return wares.length > 0
    ? { id: 'recent', label: 'Recently used', group: 'designs', subs: [], wares }
    : null;
}

export function tryAgain(): void {
  asked = false;
  redraw();
}

export function partOf(id: string): LibraryPart | undefined {
  stock();
  return parts.get(id);
}
