const SIDE = 240;

/** A picture as it is shown, upright; nothing when it can't be read. */
export async function pictureOf(data: string, mime: string): Promise<HTMLImageElement | null> {
  const picture = new Image();
  picture.src = `data:${mime};base64,${data}`;
  try {
    await picture.decode();
    return picture;
  } catch {
    return null;
  }
}

/**
 * A small square JPEG of a picture, as a data URL: stretched to fill, or fitted whole on the room's night blue.
 * Nothing for a picture that can't be read.
 */
export async function thumbOf(data: string, mime = 'image/png', fit = false): Promise<string | null> {
  const picture = await pictureOf(data, mime);
  if (!picture) return null;
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = SIDE;
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = '#10162b';
  pen.fillRect(0, 0, SIDE, SIDE);
  const scale = Math.min(SIDE / picture.width, SIDE / picture.height);
  const [w, h] = fit ? [picture.width * scale, picture.height * scale] : [SIDE, SIDE];
  pen.drawImage(picture, (SIDE - w) / 2, (SIDE - h) / 2, w, h);
  return canvas.toDataURL('image/jpeg', 0.82);
}
