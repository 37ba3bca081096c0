export type Shape = 'square' | 'portrait' | 'landscape';

// "Turn this tall photo into a banner" and "A banner for portrait sessions" ask for a wide picture.
const PORTRAIT =
  /\b((?<!séances? )portrait(?! (?:photographe|photography|session|shoot))|verticale?|hochformat|(?:une affiche|cartaz|cartel|plakate?)\b(?!.*(?:horizontal|querformat|(?:en|format|mode) paysage))|story|stories|reel|tiktok|flyer|poster|pinterest|9:16|2:3|4:5|(?<!(?:this|the|my|our|attached) )tall (?:picture|photo|image))\b/i;
const LANDSCAPE =
  /\b(landscape|(?:en|format|mode) paysage|horizontale?|querformat|banner|banni[eè]re|cover photo|header|thumbnail|youtube|16:9|3:2|(?<!(?:this|the|my|our|attached) )wide (?:picture|photo|image))\b/i;
/** Pictures that are always square, even when made from a photo of another shape. */
const SQUARE = /\b(square|1:1|posts?|instagram|logo|icon|avatar|profile (?:picture|photo))\b/i;

/**
 * Returns the shape that a request suggests: portrait for a flyer, landscape for a banner. The first paragraph that
 * names a shape decides, because a request for changes begins with the changes, and the old request follows.
 */
export const shapeFor = (...texts: string[]): Shape => shapeIn(texts) ?? 'square';

function shapeIn(texts: string[]): Shape | undefined {
  for (const text of texts.flatMap((whole) => whole.split('\n\n'))) {
    if (PORTRAIT.test(text)) return 'portrait';
    if (LANDSCAPE.test(text)) return 'landscape';
  }
  return undefined;
}

/**
 * Returns the shape for a picture that is made from a photo. Unless the request names a shape, it is the photo's own:
 * in a square, a wide room would lose its sides.
 */
export function shapeLike(
  photo: { width: number; height: number } | null,
  task: string,
  style: string,
): Shape {
  const shape = shapeIn([task, style]);
  if (shape || !photo || SQUARE.test(task)) return shape ?? 'square';
  const ratio = photo.width / photo.height;
  return ratio > 1.2 ? 'landscape' : ratio < 1 / 1.2 ? 'portrait' : 'square';
}

/** Returns the highest price that a picture can have. The shape of an attached photo isn't known yet at this point. */
export function mostFor(
  price: Readonly<Record<Shape, number>>,
  { task, files, changes }: { task: string; files: readonly unknown[]; changes?: unknown },
  style: string,
): number {
  const shape = shapeIn([task, style]);
  const isFromPhoto = files.length > 0 || changes !== undefined;
  return !shape && isFromPhoto ? Math.max(...Object.values(price)) : price[shape ?? 'square'];
}

export const MOST_REFERENCES = 8;
