import type { LibraryPart } from '../../../parts/core/catalogue.js';
import { shelves, type Shelf } from '../../../parts/core/shelves.js';
import { loadCatalogue } from '../../../parts/page/api.js';
import { redraw } from '../state.js';

/** Everything in the Library. It is loaded when it is first needed, and null until then. */
let shelvesNow: readonly Shelf[] | null = null;
let parts = new Map<string, LibraryPart>();
export let failedToLoad = false;
let requested = false;

export function stock(): readonly Shelf[] | null {
  if (!shelvesNow && !requested) {
    requested = true;
    failedToLoad = false;
    void loadCatalogue()
      .then((catalogue) => {
        shelvesNow = shelves(catalogue);
        parts = new Map(catalogue.parts.map((part) => [part.id, part]));
      })
      .catch(() => (failedToLoad = true))
      .finally(redraw);
  }
  return shelvesNow;
}

const RECENT = 'plm.library.recent';
const MOST_RECENT = 12;

function recentIds(): string[] {
  try {
    return (JSON.parse(localStorage.getItem(RECENT) ?? '[]') as unknown[]).map(String);
  } catch {
    return [];
  }
}

export function noteUsed(id: string): void {
  const ids = [id, ...recentIds().filter((other) => other !== id)];
  localStorage.setItem(RECENT, JSON.stringify(ids.slice(0, MOST_RECENT)));
}

/** The shelf "Recently used". Null if nothing was used yet. */
export function recent(): Shelf | null {
  const wares = recentIds().flatMap(
    (id) => shelvesNow?.flatMap((shelf) => shelf.wares.filter((w) => w.id === id)) ?? [],
  );
  return wares.length > 0
    ? { id: 'recent', label: 'Recently used', group: 'designs', subs: [], wares }
    : null;
}

export function tryAgain(): void {
  requested = false;
  redraw();
}

export function partOf(id: string): LibraryPart | undefined {
  stock();
  return parts.get(id);
}
