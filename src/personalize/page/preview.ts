import '../../base/page/letterings.css';
import './preview.css';
import type { VNode } from 'preact';
import { el } from '../../base/page/draw.js';
import type { PreviewOf } from '../core/order_row.js';
import { FONTS } from '../core/tables.js';
import { draw } from './drawer.js';

const WIDE = 300;
const HIGH = 210;

const familyOf = (font: string) => `plmf-${FONTS.some(({ id }) => id === font) ? font : 'montserrat'}`;

function preview(canvas: HTMLCanvasElement, { shape, texts, font, colors, border, own }: PreviewOf): void {
  try {
    draw(canvas, {
      shape,
      texts: own ? [own.name] : texts,
      colors,
      border,
      font: { family: familyOf(font), weight: 400, fallback: 'sans-serif' },
    });
  } catch (error) {
    // A piece without its picture can still be made.
    reportError(error);
  }
}

/** What each canvas shows, as its font may arrive after something else was drawn there. */
const shown = new WeakMap<HTMLCanvasElement, string>();

/** Draws at once, and again when the piece's own font has come. */
export function previewSoon(canvas: HTMLCanvasElement, piece: PreviewOf): void {
  const what = `${canvas.width} ${JSON.stringify(piece)}`;
  if (shown.get(canvas) === what) return;
  shown.set(canvas, what);
  const font = `40px "${familyOf(piece.font)}"`;
  const ready = document.fonts.check(font);
  preview(canvas, piece);
  if (ready) return;
  void document.fonts.load(font).then(
    () => shown.get(canvas) === what && preview(canvas, piece),
    () => {},
  );
}

/** A buyer's piece as a picture for `draw()`; it takes the width of its place. */
export function piecePicture(piece: PreviewOf, label = ''): VNode {
  const { texts, own } = piece;
  const about = label || texts.filter(Boolean).join(', ') || own?.name || 'Preview';
  if (own?.picture) return el('span.piece', el('img', { src: own.picture, alt: about }));
  const sharp = devicePixelRatio > 1 ? 2 : 1;
  return el('canvas.piece', {
    width: WIDE * sharp,
    height: HIGH * sharp,
    role: 'img',
    'aria-label': about,
    ref: (canvas: HTMLCanvasElement | null) => canvas && previewSoon(canvas, piece),
  });
}
