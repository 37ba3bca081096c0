/** A module has to be this wide for a phone's camera, in CSS pixels; the largest codes make do with less. */
const MODULE = 3;
const WIDEST = 400;

/**
 * Enlarges a QR picture of one pixel a module to whole screen pixels, as large as its place allows. A place too small
 * for a large code grows. For the picture's `load`.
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
