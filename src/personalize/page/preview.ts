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
    // The piece can be made without its preview.
    reportError(error);
  }
}

/** What each canvas shows now. Before a font has loaded, the canvas may already show another piece. */
const shown = new WeakMap<HTMLCanvasElement, string>();

/** Draws the piece now, and again when its font has loaded. */
export function previewSoon(canvas: HTMLCanvasElement, piece: PreviewOf): void {
  const drawing = `${canvas.width} ${JSON.stringify(piece)}`;
  if (shown.get(canvas) === drawing) return;
  shown.set(canvas, drawing);
  const font = `40px "${familyOf(piece.font)}"`;
  const ready = document.fonts.check(font);
  preview(canvas, piece);
  if (ready) return;
  void document.fonts.load(font).then(
    () => shown.get(canvas) === drawing && preview(canvas, piece),
    () => {},
  );
}

/** The preview of a buyer's piece as an element for `draw()`. It fills the width of its container. */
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
