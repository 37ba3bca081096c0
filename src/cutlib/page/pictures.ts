import { attempt } from '../../base/page/attempt.js';
import { cut } from './calls.js';

export interface Picture {
  url: string;
  dark: boolean;
}

const AT_ONCE = 4;
const GATHER_MS = 30;

/** Shown as an image, never as markup: so nothing in it can run. */
export function pictureOf({ svg, dark }: { svg: string; dark: boolean }): Picture {
  return { url: `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`, dark };
}

/** The little pictures. Only what is near the visible part of the grid is asked for, a few at a time. */
export class Pictures {
  private readonly held = new Map<string, Picture>();
  private readonly wanted = new Set<string>();
  private asking = false;
  private timer = 0;

  constructor(private readonly changed: () => void) {}

  get(id: string): Picture | undefined {
    return this.held.get(id);
  }

  /** A card that has left the view before its turn came no longer waits. */
  near(id: string, isNear: boolean): void {
    if (!isNear || this.held.has(id)) {
      this.wanted.delete(id);
      return;
    }
    this.wanted.add(id);
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => void this.ask(), GATHER_MS);
  }

  private async ask(): Promise<void> {
    if (this.asking) return;
    this.asking = true;
    while (this.wanted.size > 0) {
      const ids = [...this.wanted].slice(0, AT_ONCE);
      for (const id of ids) this.wanted.delete(id);
      const answer = await attempt(cut.thumbs(ids));
      if (!answer.ok) continue;
      for (const thumb of answer.items) this.held.set(thumb.id, pictureOf(thumb));
      this.changed();
    }
    this.asking = false;
  }
}
