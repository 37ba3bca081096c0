import { FONTS as OFFERED } from '../../personalize/core/tables.js';

/** TrueType files in the engine's `blender/fonts` folder. */
const FILES: Record<string, string> = {
  montserrat: 'Montserrat-ExtraBold.ttf',
  bebas: 'BebasNeue.ttf',
  'roboto-slab': 'RobotoSlab-Bold.ttf',
  pacifico: 'Pacifico.ttf',
  lobster: 'Lobster.ttf',
  'great-vibes': 'GreatVibes.ttf',
  'luckiest-guy': 'LuckiestGuy.ttf',
  'permanent-marker': 'PermanentMarker.ttf',
};

export const FONTS = OFFERED.map(({ id, label }) => ({ id, label, file: FILES[id] }));
export const FONT_IDS: ReadonlySet<string> = new Set(FONTS.map((font) => font.id));

export const DEFAULT_FONT = 'montserrat';
