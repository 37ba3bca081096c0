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

/** Everything that tells one person from another. */
export interface Person {
  skin: Material;
  hair: HairStyle;
  hairColor: Material;
  /** The colour of a hat, scarf or hair band, where the style has one. */
  band?: Material;
  eyes?: Material;
  beard?: 'full' | 'short' | 'moustache';
  glasses?: 'round' | 'square';
  extras?: ('headset' | 'earrings' | 'freckles' | 'lipstick')[];
  top: Top;
  topColor: Material;
  /** Shirt under a suit, lettering, tie and the like. */
  accent: Material;
  legs: Material;
  skirt?: boolean;
  shoes: Material;
  /** Half the width of the trunk in pixels. */
  build: 8 | 9 | 10 | 11;
}
