/** The letterings that designs are made with. */
export const FONTS: readonly (readonly [id: string, label: string])[] = [
  ['montserrat', 'Bold modern'],
  ['bebas', 'Tall bold'],
  ['roboto-slab', 'Classic slab'],
  ['pacifico', 'Friendly script'],
  ['lobster', 'Retro script'],
  ['great-vibes', 'Elegant script'],
  ['luckiest-guy', 'Fun cartoon'],
  ['permanent-marker', 'Marker'],
];
