import type { PaletteColor } from './offer.js';

/** Common filament colors. */
export const PRESETS: readonly PaletteColor[] = Object.entries({
  White: '#ffffff',
  Black: '#111111',
  Gray: '#8a8f98',
  Silver: '#c9ccd1',
  Gold: '#d4a63a',
  Red: '#e11d48',
  Pink: '#f472b6',
  Orange: '#f97316',
  Yellow: '#facc15',
  Green: '#16a34a',
  Mint: '#5eead4',
  'Sky blue': '#0ea5e9',
  Blue: '#1d4ed8',
  Navy: '#1e3a8a',
  Purple: '#7c3aed',
  Brown: '#8b5a2b',
  Ivory: '#e9e4da',
  Teal: '#0f766e',
}).map(([name, hex]) => ({ name, hex }));

/** German, Danish, Dutch and Polish names of these colors. */
const TRANSLATED = new Map(
  Object.entries({
    weiß: 'white',
    schwarz: 'black',
    grau: 'gray',
    silber: 'silver',
    rot: 'red',
    rosa: 'pink',
    gelb: 'yellow',
    grün: 'green',
    blau: 'blue',
    lila: 'purple',
    braun: 'brown',
    hvid: 'white',
    sort: 'black',
    grå: 'gray',
    sølv: 'silver',
    guld: 'gold',
    rød: 'red',
    lyserød: 'pink',
    gul: 'yellow',
    grøn: 'green',
    blå: 'blue',
    lilla: 'purple',
    brun: 'brown',
    wit: 'white',
    zwart: 'black',
    grijs: 'gray',
    zilver: 'silver',
    goud: 'gold',
    rood: 'red',
    roze: 'pink',
    oranje: 'orange',
    geel: 'yellow',
    groen: 'green',
    blauw: 'blue',
    paars: 'purple',
    bruin: 'brown',
    biały: 'white',
    czarny: 'black',
    szary: 'gray',
    srebrny: 'silver',
    złoty: 'gold',
    czerwony: 'red',
    różowy: 'pink',
    pomarańczowy: 'orange',
    żółty: 'yellow',
    zielony: 'green',
    niebieski: 'blue',
    granatowy: 'navy',
    fioletowy: 'purple',
    brązowy: 'brown',
  }),
);

const ANY = PRESETS.map(({ name }) => name).join('|');
const NAMED = new RegExp(`\\b(?:(?:${ANY}) )*(${ANY})\\b`, 'gi');

/**
 * Guesses the color of a filament from its name: "Black silk 2" is black, "Navy blue" is navy and "Blue gray" is
 * gray. Returns undefined for names with several colors, such as "Black with white letters".
 */
export function hexOf(filament: string): string | undefined {
  const english = filament.replace(/\p{L}+/gu, (word) => TRANSLATED.get(word.toLowerCase()) ?? word);
  const words = english.replace(/grey/i, 'gray').replace(/(?<=navy) blue|(?<=mint) green/i, '');
  const [named, other] = words.matchAll(NAMED);
  const color = other ? undefined : named?.[1]!.toLowerCase();
  return PRESETS.find(({ name }) => name.toLowerCase() === color)?.hex;
}
