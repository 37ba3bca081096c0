import { el, type Drawn } from '../../../base/page/draw.js';
import { isThumb } from '../../core/thumb.js';

/**
 * The thumbnail of each picture in the list. A thumbnail is a long data URL, so the picture gets it only when it
 * comes into view.
 */
const waiting = new WeakMap<Element, string>();

const seen = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting } of entries) {
      const thumb = waiting.get(target);
      if (!isIntersecting || !thumb) continue;
      seen.unobserve(target);
      if (isThumb(thumb)) (target as HTMLImageElement).src = thumb;
    }
  },
  { rootMargin: '400px' },
);

export function thumbnail(thumb: unknown, alt: string): Drawn {
  if (typeof thumb !== 'string' || !thumb) return null;
  const key = `${thumb.length}-${thumb.slice(-24)}`;
  return el('img', { key, alt, decoding: 'async', ref: (img) => img && fillIn(img, thumb) });
}

function fillIn(img: HTMLImageElement, thumb: string): void {
  if (waiting.has(img)) return;
  waiting.set(img, thumb);
  seen.observe(img);
}
