/** Saved offices come from files and other computers: only a plain JPEG may be drawn. */
export function isThumb(thumb: unknown): thumb is string {
  return typeof thumb === 'string' && /^data:image\/jpeg;base64,[A-Za-z0-9+/]+=*$/.test(thumb);
}
