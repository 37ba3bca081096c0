import { latin1 } from './bytes.js';
import { PlainError } from './plain_error.js';

/** Reads the size that a picture states, before anything decodes the picture: a small file may claim a huge size. */

interface PictureSize {
  w: number;
  h: number;
  /** A vector drawing that states no size. */
  vector?: true;
}

const MOST_SIDE = 12_000;
const MOST_PIXELS = 60_000_000;
const PX: Record<string, number> = { '': 1, px: 1, pt: 4 / 3, pc: 16, mm: 96 / 25.4, cm: 96 / 2.54, in: 96 };

export function imageSize(bytes: Uint8Array): PictureSize | undefined {
  if (bytes.length < 24) return undefined;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  if (view.getUint32(0) === 0x89504e47)
    return latin1(bytes.subarray(12, 16)) === 'IHDR'
      ? { w: view.getUint32(16), h: view.getUint32(20) }
      : undefined;
  return view.getUint16(0) === 0xffd8 ? jpegSize(view) : svgSize(latin1(bytes.subarray(0, 8192)));
}

function jpegSize(view: DataView): PictureSize | undefined {
  for (let at = 2; at + 10 <= view.byteLength;) {
    const marker = view.getUint8(at + 1);
    if (view.getUint8(at) !== 0xff || marker === 0xff) at += 1;
    else if (marker === 0xd8 || marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)) at += 2;
    else if (marker === 0xd9 || marker === 0xda) return undefined;
    else if (marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker))
      return { w: view.getUint16(at + 7), h: view.getUint16(at + 5) };
    else {
      const length = view.getUint16(at + 2);
      if (length < 2) return undefined;
      at += 2 + length;
    }
  }
  return undefined;
}

function svgSize(text: string): PictureSize | undefined {
  const tag = /<svg[\s>][^>]*/i.exec(text)?.[0];
  if (tag === undefined) return undefined;
  const side = (name: string) => {
    const found = new RegExp(`\\s${name}\\s*=\\s*["']\\s*([\\d.]+(?:e\\d+)?)\\s*([a-z]*)\\s*["']`, 'i').exec(
      tag,
    );
    return found ? Number(found[1]) * (PX[found[2]!.toLowerCase()] ?? NaN) : NaN;
  };
  const [w, h] = [side('width'), side('height')];
  return Number.isFinite(w + h) ? { w: Math.round(w), h: Math.round(h) } : { w: 0, h: 0, vector: true };
}

/** Returns the picture's size. If the picture can't be used, throws a message for the owner. */
export function checkPictureSize(bytes: Uint8Array, kind: 'png' | 'jpg' | 'svg'): PictureSize {
  // PNG and JPG files begin with a byte above 0x7f. Any other file is refused: imageSize() would take it for an SVG
  // drawing if it contains "<svg".
  const size = kind === 'svg' || bytes[0]! > 0x7f ? imageSize(bytes) : undefined;
  const unreadable = new PlainError(
    kind === 'svg'
      ? "That SVG picture can't be read. Save it again from your design app and try again."
      : "That picture can't be read. Save it again as a PNG or JPG and try again.",
  );
  if (!size) throw unreadable;
  const { w, h } = size;
  if (Math.max(w, h) > MOST_SIDE || w * h > MOST_PIXELS) {
    const shown = [w, h].map((side) => side.toLocaleString('en-US')).join(' × ');
    throw new PlainError(
      `That picture is too big (${shown} pixels). Use one up to 12,000 pixels on each side and 60 megapixels in all.`,
    );
  }
  if (kind !== 'svg' && w * h === 0) throw unreadable;
  return size;
}
