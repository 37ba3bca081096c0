import { el, type Drawn } from '../../../base/page/draw.js';
import { pictureCard, press } from '../../../base/page/kit/drawn.js';
import { pickWare } from '../library/place.js';
import { stock } from '../library/stock.js';
import { hasLibrary, LIBRARY, openPanel } from '../state.js';

/** Designs for beginners: all they ask for is a name. */
const FOR_BEGINNERS = [
  'name_script_sign',
  'bubble_name_sign',
  'name_keychain',
  'initial_bookends',
  'love_lock_pair',
];

export interface Way {
  label: string;
  about: string;
  go: () => unknown;
}

/** What owners without models see. A finished design is one click and a name away. */
export function firstModel(others: readonly Way[]): Drawn {
  const designs = (hasLibrary() && stock()?.flatMap(({ wares }) => wares)) || [];
  return el(
    'div.first-model',
    hasLibrary() && [
      el('h3', 'Make your first one'),
      el('p', "Click a design, type a name, and it's ready to print."),
      el(
        'div.cards',
        FOR_BEGINNERS.flatMap((id) => designs.find((ware) => ware.id === id) ?? []).map((ware) =>
          pictureCard({
            key: ware.id,
            picture: `assets/parts/${ware.id}.jpg`,
            name: ware.name,
            title: ware.about,
            onclick: () => void pickWare(ware),
          }),
        ),
      ),
      press('See the whole Library', () => openPanel(LIBRARY), 'primary', { id: 'wsFirstLib' }),
    ],
    el(
      'div.other-ways',
      others.map(({ label, about, go }) => el('div', press(label, go, 'block'), el('p.hint', about))),
    ),
  );
}
