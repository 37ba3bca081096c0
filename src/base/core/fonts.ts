/**
 * The letterings: fonts for designs, cut files and offers. Links and codes that owners have already given out refer to
 * a font by its position here. So only append entries, and never move or remove one.
 */
export interface Font {
  readonly id: string;
  readonly label: string;
  readonly family: string;
  readonly weight: number;
  /** The TrueType file in the engine's `blender/fonts` folder. */
  readonly file: string;
}

export const FONTS: readonly Font[] = Object.freeze(
  [
    {
      id: 'montserrat',
      label: 'Bold modern',
      family: 'Montserrat',
      weight: 800,
      file: 'Montserrat-ExtraBold.ttf',
    },
    { id: 'bebas', label: 'Tall bold', family: 'Bebas Neue', weight: 400, file: 'BebasNeue.ttf' },
    {
      id: 'roboto-slab',
      label: 'Classic slab',
      family: 'Roboto Slab',
      weight: 700,
      file: 'RobotoSlab-Bold.ttf',
    },
    { id: 'pacifico', label: 'Friendly script', family: 'Pacifico', weight: 400, file: 'Pacifico.ttf' },
    { id: 'lobster', label: 'Retro script', family: 'Lobster', weight: 400, file: 'Lobster.ttf' },
    {
      id: 'great-vibes',
      label: 'Elegant script',
      family: 'Great Vibes',
      weight: 400,
      file: 'GreatVibes.ttf',
    },
    {
      id: 'luckiest-guy',
      label: 'Fun cartoon',
      family: 'Luckiest Guy',
      weight: 400,
      file: 'LuckiestGuy.ttf',
    },
    {
      id: 'permanent-marker',
      label: 'Marker',
      family: 'Permanent Marker',
      weight: 400,
      file: 'PermanentMarker.ttf',
    },
  ].map((font) => Object.freeze(font)),
);

export const FONT_IDS: ReadonlySet<string> = new Set(FONTS.map(({ id }) => id));
export const DEFAULT_FONT = 'montserrat';
