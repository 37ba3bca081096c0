/** Words in a query that say nothing about what is searched for. */
export const FILLING: ReadonlySet<string> = new Set(
  (
    'a an and any are as at be best can cool custom customized cute design file for free from get have her him his i in is it ' +
    'like make me my need nice of on or our personalized print printable printed some stl that the their this to want ' +
    'with you your 3d'
  ).split(' '),
);

/** Words for things that hold something. A search for one of them also finds the others. */
export const HOLDS: ReadonlySet<string> = new Set(
  'caddy cradle dock holder hook mount organizer rack shelf stand tray'.split(' '),
);

/** Words that match many designs but say little: a search for "ps5 stand" shouldn't find every other stand. */
export const WIDE: ReadonlySet<string> = new Set([
  ...HOLDS,
  'box',
  'case',
  'cover',
  'display',
  'gift',
  'set',
]);

/** Places where most things can stand. These words count less: in "desk lamp", the lamp decides. */
export const PLACES: ReadonlySet<string> = new Set(['desk', 'desktop']);

/** Words that are followed by what a thing is for, not by what it is: "planter for Halloween". */
export const FURTHER: ReadonlySet<string> = new Set('for from in of on with'.split(' '));

/**
 * Words that descriptions use for the place where a thing is used. They are ignored there: "with one hand, in bed,
 * bath or train" doesn't describe a train.
 */
export const AROUND: ReadonlySet<string> = new Set(
  'bath bed lesson meeting office sofa stadium train vacation'.split(' '),
);

/** Words that end with the name of a different thing: a headphone isn't a phone. */
export const OTHER_THINGS: ReadonlySet<string> = new Set(['earring', 'headphone']);

/** Words at the end of a name that don't say what kind of thing it is: "axolotl trio". */
export const SETS: ReadonlySet<string> = new Set('family kit pack pair set trio'.split(' '));

const BREEDS =
  'beagle bulldog chihuahua collie corgi dalmatian doodle goldendoodle greyhound husky labrador maltese pomeranian pug ' +
  'retriever rottweiler schnauzer spaniel terrier';

/**
 * Words that people type, and the words that the Library uses for the same things. Two typed words are joined here:
 * "flower pot" is `flowerpot`.
 */
export const ALSO_CALLED: Readonly<Record<string, string>> = {
  ...Object.fromEntries(BREEDS.split(' ').map((breed) => [breed, 'breed'])),
  airpod: 'earbud',
  articulated: 'flexi',
  bauble: 'ornament',
  bicycle: 'bike',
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
  ereader: 'tablet',
  eyeglass: 'sunglass',
  fatherday: 'tieclip cufflink golf fishing watch',
  flowerpot: 'planter pot',
  fob: 'keychain',
  football: 'ball',
  gamepad: 'controller',
  glassholder: 'sunglassorganizer sunglass',
  glassstand: 'sunglassorganizer sunglass',
  gopro: 'camera',
  gridfinity: 'bin',
  hairclip: 'comb',
  headphone: 'headset',
  headphonestand: 'headset',
  headset: 'headphone',
  ipad: 'tablet',
  iphone: 'phone',
  jewellery: 'jewelry',
  keyring: 'keychain',
  kindle: 'tablet',
  lightsaber: 'laser',
  lithophane: 'photo',
  magiccard: 'deck sleeved',
  marblerun: 'maze labyrinth pinball',
  miniature: 'mini',
  motherday: 'heart flower',
  nintendo: 'console cartridge',
  nintendoswitch: 'console cartridge',
  oculus: 'vr',
  organiser: 'organizer',
  pencil: 'pen',
  pencilcup: 'pen utensil',
  pencilholder: 'pen utensil',
  penholder: 'pen utensil',
  picture: 'photo',
  plantpot: 'planter pot',
  plaque: 'sign',
  playstation: 'controller console',
  pot: 'planter',
  ps4: 'controller console',
  ps5: 'controller console',
  quest: 'vr',
  robot: 'mech drone',
  soapdish: 'soap',
  soccer: 'ball',
  statue: 'sculpture figure',
  steamdeck: 'console',
  tealight: 'candle',
  toolholder: 'screwdriver pegboard clamp tool',
  trex: 'dinosaur dino raptor',
  xbox: 'controller console',
  xmas: 'christmas',
};
