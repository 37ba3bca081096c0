export type Shape = 'square' | 'portrait' | 'landscape';

/** The providers that draw. */
export type PictureProvider = 'openai' | 'gemini';

/** Estimated US dollars for one picture. */
export const PICTURE_USD: Record<PictureProvider, Record<Shape, number>> = {
  openai: { square: 0.053, portrait: 0.08, landscape: 0.08 },
  gemini: { square: 0.045, portrait: 0.045, landscape: 0.045 },
};

export function isPictureProvider(id: unknown): id is PictureProvider {
  return id === 'openai' || id === 'gemini';
}

const PORTRAIT = /\b(portrait|vertical|story|stories|reel|tiktok|flyer|poster|pinterest|9:16|2:3|4:5)\b/i;
const LANDSCAPE = /\b(landscape|horizontal|banner|cover photo|header|thumbnail|youtube|16:9|3:2)\b/i;

/** The shape that the words of a request suggest: a flyer comes out tall, a banner wide. */
export function shapeFor(text: string): Shape {
  return PORTRAIT.test(text) ? 'portrait' : LANDSCAPE.test(text) ? 'landscape' : 'square';
}
