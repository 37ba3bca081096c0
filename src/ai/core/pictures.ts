export type Shape = 'square' | 'portrait' | 'landscape';

const PORTRAIT = /\b(portrait|vertical|story|stories|reel|tiktok|flyer|poster|pinterest|9:16|2:3|4:5)\b/i;
const LANDSCAPE = /\b(landscape|horizontal|banner|cover photo|header|thumbnail|youtube|16:9|3:2)\b/i;

/**
 * The shape that the words of a request suggest: a flyer comes out tall, a banner wide. The first paragraph that names one
 * decides: a change says what it wants before what the picture was.
 */
export function shapeFor(...texts: string[]): Shape {
  for (const text of texts.flatMap((one) => one.split('\n\n'))) {
    if (PORTRAIT.test(text)) return 'portrait';
    if (LANDSCAPE.test(text)) return 'landscape';
  }
  return 'square';
}

/** Pictures that a new one may be made from. */
export const MOST_REFERENCES = 8;
