import { attempt } from '../../base/page/attempt.js';
import type { Thumb } from '../core/catalog.js';
import { cut } from './calls.js';

export interface Picture {
  url: string;
  dark: boolean;
}

const AT_ONCE = 4;
const GATHER_MS = 30;

/** Returns a URL for an `img`. Inserted as markup, an SVG could run scripts. */
export function svgUrl(svg = ''): string {
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
}

/** Loads the small pictures on the cards, a few at a time, and only those near the visible part of the grid. */
export class Pictures {
  private readonly pending = new Set<string>();
  private isLoading = false;
  private timer = 0;

  constructor(
    private readonly changed: () => void,
    private readonly thumbs = new Map<string, Thumb>(),
  ) {}

  get(id: string): Picture | undefined {
    const thumb = this.thumbs.get(id);
    return thumb && { url: svgUrl(thumb.svg), dark: thumb.dark };
  }

  /**
   * Called when a card comes near the visible part of the grid or leaves it. A card that has left no longer needs its
   * picture.
   */
  near(id: string, isNear: boolean): void {
    if (!isNear || this.thumbs.has(id)) {
      this.pending.delete(id);
      return;
    }
    this.pending.add(id);
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => void this.flush(), GATHER_MS);
  }

  private async flush(): Promise<void> {
    if (this.isLoading) return;
    this.isLoading = true;
    while (this.pending.size > 0) {
      const ids = [...this.pending].slice(0, AT_ONCE);
      for (const id of ids) this.pending.delete(id);
      const answer = await attempt(cut.thumbs(ids));
      if (!answer.ok) continue;
      for (const thumb of answer.items) this.thumbs.set(thumb.id, thumb);
      this.changed();
    }
    this.isLoading = false;
  }
}
