/**
 * Whether a thumbnail is a plain JPEG. Saved offices come from files and other computers, so nothing else may
 * be drawn.
 */
export function isThumb(thumb: unknown): thumb is string {
  return typeof thumb === 'string' && /^data:image\/jpeg;base64,[A-Za-z0-9+/]+=*$/.test(thumb);
}
