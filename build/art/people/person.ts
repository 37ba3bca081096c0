import type { Material } from '../paint/palette.js';

export type HairStyle =
  | 'waves'
  | 'fade'
  | 'curls'
  | 'tousled'
  | 'long'
  | 'pixie'
  | 'turban'
  | 'halfbald'
  | 'bob'
  | 'beanie'
  | 'afro'
  | 'sleek'
  | 'bun'
  | 'parted'
  | 'curlytop'
  | 'hijab'
  | 'ponytail'
  | 'beret'
  | 'bald';

export type Top = 'sweater' | 'shirt' | 'suit' | 'hoodie' | 'blouse' | 'vest' | 'coat' | 'plaid' | 'apron';

export interface Person {
  skin: Material;
  hair: HairStyle;
  hairColor: Material;
  /** The color of the hat, scarf or headband, if the hair style has one. */
  band?: Material;
  eyes?: Material;
  beard?: 'full' | 'short' | 'moustache';
  glasses?: 'round' | 'square';
  extras?: ('headset' | 'earrings' | 'freckles' | 'lipstick')[];
  top: Top;
  topColor: Material;
  /** The color of details, such as a tie, lettering or the shirt under a suit. */
  accent: Material;
  legs: Material;
  skirt?: boolean;
  shoes: Material;
  /** Half the width of the body in pixels. */
  build: 8 | 9 | 10 | 11;
}
