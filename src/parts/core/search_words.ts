import { SYNONYMS } from '../../base/core/synonyms.js';

/** Words that people type around what they want. */
export const FILLING: ReadonlySet<string> = new Set(
  (
    'a an and any are as at be best can cool custom customized cute design file for free from get have her him his i in is it ' +
    'like make me my need nice of on or our personalized print printable printed some stl that the their this to want ' +
    'with you your 3d'
  ).split(' '),
);

/** Whoever looks for a holder takes a stand too. */
export const HOLDS: ReadonlySet<string> = new Set(
  'caddy cradle dock holder hook mount organizer rack shelf stand tray'.split(' '),
);

/** They end a name without saying what it is. */
export const SETS: ReadonlySet<string> = new Set('family kit pack pair set trio'.split(' '));

/** By what names designs are there that people call otherwise. Two typed words are one here: "flower pot" is `flowerpot`. */
export const ALSO_CALLED: Readonly<Record<string, string>> = {
  ...SYNONYMS,
  airpod: 'earbud',
  articulated: 'flexi',
  bauble: 'ornament',
  candleholder: 'candle tealight',
  cattoy: 'lattice jointed',
  cellphone: 'phone',
  chess: 'domino cribbage mancala',
  christmas: 'winter',
  dd: 'dungeon dice monster',
  dino: 'dinosaur raptor',
  dinosaur: 'dino raptor',
  dnd: 'dungeon dice monster',
  dog: 'pet',
  dogtoy: 'thrower treat',
  earphone: 'earbud headphone',
  flowerpot: 'planter pot',
  football: 'ball',
  gamepad: 'controller',
  gridfinity: 'bin',
  hairclip: 'comb',
  headphone: 'headset',
  headphonestand: 'headset',
  headset: 'headphone',
  ipad: 'tablet',
  iphone: 'phone',
  jewellery: 'jewelry',
  lightsaber: 'laser',
  lithophane: 'photo',
  magiccard: 'deck sleeved',
  marblerun: 'maze labyrinth pinball',
  miniature: 'mini',
  motherday: 'heart flower',
  pencil: 'pen',
  pencilcup: 'pen utensil',
  pencilholder: 'pen utensil',
  penholder: 'pen utensil',
  picture: 'photo',
  plantpot: 'planter pot',
  playstation: 'controller console',
  robot: 'mech drone',
  soapdish: 'soap',
  soccer: 'ball',
  statue: 'sculpture figure',
  tealight: 'candle',
  toolholder: 'screwdriver pegboard clamp tool',
  xbox: 'controller console',
};
