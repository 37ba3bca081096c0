/**
 * Types for the part of fontkit that is used here. The package's own types would bring Node's types along, which must
 * not be available to code that also runs on the page.
 */
declare module 'fontkit' {
  export interface Outline {
    command: 'moveTo' | 'lineTo' | 'quadraticCurveTo' | 'bezierCurveTo' | 'closePath';
    args: number[];
  }
  export interface Glyph {
    advanceWidth: number;
    bbox: { minX: number; maxX: number };
    path: { commands: Outline[] };
  }
  export interface Font {
    unitsPerEm: number;
    ascent: number;
    descent: number;
    capHeight: number;
    characterSet: number[];
    hasGlyphForCodePoint(code: number): boolean;
    layout(text: string): {
      glyphs: Glyph[];
      positions: { xAdvance: number; xOffset: number; yOffset: number }[];
    };
  }
  export function create(bytes: Uint8Array): Font;
}
