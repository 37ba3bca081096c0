/**
 * The width in CSS pixels that a module (one square of the code) needs for a phone's camera. The largest codes get only
 * 2.
 */
const MODULE = 3;
const WIDEST = 400;

/**
 * Enlarges a QR picture with one pixel per module, so that every module is a whole number of screen pixels. The picture
 * fills its place, or grows if the place is too small for a large code. Use this as the picture's `load` listener.
 */
export function sharpQr({ currentTarget }: Event): void {
  const img = currentTarget as HTMLImageElement;
  const modules = img.naturalWidth;
  Object.assign(img.style, { width: '', height: '', padding: '0', imageRendering: 'pixelated' });
  const place = img.clientWidth;
  const wanted = modules * (modules * MODULE <= WIDEST ? MODULE : 2);
  const border = img.offsetWidth - place;
  const side = Math.max(place, wanted);
  const pixels = Math.max(1, Math.floor((side * devicePixelRatio) / modules));
  const white = (side - (modules * pixels) / devicePixelRatio) / 2;
  const box = `${side + border}px`;
  Object.assign(img.style, { width: box, height: box, padding: `${Math.max(0, white)}px` });
}
