import { attempt } from '../../base/page/attempt.js';
import type { Thumb } from '../core/catalog.js';
import { cut } from './calls.js';

export interface Picture {
  url: string;
  dark: boolean;
}

const AT_ONCE = 4;
const GATHER_MS = 30;

/** Shown as an image, never as markup: so nothing in it can run. */
export function svgUrl(svg = ''): string {
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
}

/** The little pictures. Only what is near the visible part of the grid is asked for, a few at a time. */
export class Pictures {
  private readonly pending = new Set<string>();
  private asking = false;
  private timer = 0;

  constructor(
    private readonly changed: () => void,
    private readonly held = new Map<string, Thumb>(),
  ) {}

  get(id: string): Picture | undefined {
    const thumb = this.held.get(id);
    return thumb && { url: svgUrl(thumb.svg), dark: thumb.dark };
  }

  /** A card that has left the view before its turn came no longer waits. */
  near(id: string, isNear: boolean): void {
    if (!isNear || this.held.has(id)) {
      this.pending.delete(id);
      return;
    }
    this.pending.add(id);
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => void this.flush(), GATHER_MS);
  }

  private async flush(): Promise<void> {
    if (this.asking) return;
    this.asking = true;
    while (this.pending.size > 0) {
      const ids = [...this.pending].slice(0, AT_ONCE);
      for (const id of ids) this.pending.delete(id);
      const answer = await attempt(cut.thumbs(ids));
      if (!answer.ok) continue;
      for (const thumb of answer.items) this.held.set(thumb.id, thumb);
      this.changed();
    }
    this.asking = false;
  }
}
