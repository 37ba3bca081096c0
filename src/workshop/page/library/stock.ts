import type { LibraryPart } from '../../../parts/core/catalogue.js';
import { shelves, type Shelf } from '../../../parts/core/shelves.js';
import { loadCatalogue } from '../../../parts/page/api.js';
import { redraw } from '../shop.js';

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

export function tryAgain(): void {
  asked = false;
  redraw();
}

export function partOf(id: string): LibraryPart | undefined {
  stock();
  return parts.get(id);
}
