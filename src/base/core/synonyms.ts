/** What people also call a product, and the word that designs are named with. */
export const SYNONYMS: Readonly<Record<string, string>> = {
  mugs: 'mug',
  keyring: 'keychain',
  keyrings: 'keychain',
  fob: 'keychain',
  pot: 'planter',
  pots: 'planter',
  plaque: 'sign',
  xmas: 'christmas',
  organiser: 'organizer',
  earring: 'earrings',
};
