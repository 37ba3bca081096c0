/** Only a JPEG data URL is ever drawn: a saved office could hold anything here. */
export function safeThumb(thumb: unknown): string | undefined {
  return typeof thumb === 'string' && /^data:image\/jpeg;base64,[A-Za-z0-9+/=]+$/.test(thumb)
    ? thumb
    : undefined;
}
