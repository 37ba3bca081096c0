export type Shape = 'square' | 'portrait' | 'landscape';

const PORTRAIT = /\b(portrait|vertical|story|stories|reel|tiktok|flyer|poster|pinterest|9:16|2:3|4:5)\b/i;
const LANDSCAPE = /\b(landscape|horizontal|banner|cover photo|header|thumbnail|youtube|16:9|3:2)\b/i;
/** What is square wherever it goes, also when a photo of another shape is in it. */
const SQUARE = /\b(square|1:1|posts?|instagram|logo|icon|avatar|profile (?:picture|photo))\b/i;

/**
 * The shape that the words of a request suggest: a flyer comes out tall, a banner wide. The first paragraph that names one
 * decides: a change says what it wants before what the picture was.
 */
export const shapeFor = (...texts: string[]): Shape => named(texts) ?? 'square';

function named(texts: string[]): Shape | undefined {
  for (const text of texts.flatMap((one) => one.split('\n\n'))) {
    if (PORTRAIT.test(text)) return 'portrait';
    if (LANDSCAPE.test(text)) return 'landscape';
  }
  return undefined;
}

/** Of a picture made from a photo. Where no words name a shape, the photo's stays: a wide room would lose its sides. */
export function shapeLike(
  photo: { width: number; height: number } | null,
  task: string,
  style: string,
): Shape {
  const shape = named([task, style]);
  if (shape || !photo || SQUARE.test(task)) return shape ?? 'square';
  const ratio = photo.width / photo.height;
  return ratio > 1.2 ? 'landscape' : ratio < 1 / 1.2 ? 'portrait' : 'square';
}

/** What a picture costs at most: a photo's shape is only known once it was read. */
export function mostFor(
  price: Readonly<Record<Shape, number>>,
  { task, files, changes }: { task: string; files: readonly unknown[]; changes?: unknown },
  style: string,
): number {
  const shape = named([task, style]);
  const isFromPhoto = files.length > 0 || changes !== undefined;
  return !shape && isFromPhoto ? Math.max(...Object.values(price)) : price[shape ?? 'square'];
}

/** Pictures that a new one may be made from. */
export const MOST_REFERENCES = 8;
