import { h } from '../../../base/page/dom.js';
import { isThumb } from '../../core/thumb.js';

/**
 * Thumbnails are long texts, so an entry only names its own, and the picture is filled in when the entry comes
 * into sight.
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

export function thumbnail(thumb: unknown, alt: string): HTMLImageElement | null {
  if (typeof thumb !== 'string' || !thumb) return null;
  const mark = `${thumb.length}-${thumb.slice(-24)}`;
  const img = h('img', { alt, decoding: 'async', 'data-thumb': mark });
  waiting.set(img, thumb);
  seen.observe(img);
  return img;
}
