/**
 * The little that the lettering uses of fontkit. The package's own types bring Node's along, which code that
 * also runs on the page must not see.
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
