const SIDE = 240;

/** Decodes a base64 picture, turned upright as its EXIF data says. Returns null if it can't be read. */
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
 * Makes a small square JPEG as a data URL. `fit` shows the whole picture on dark blue; otherwise it is
 * stretched to the square. Returns null if the picture can't be read.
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
