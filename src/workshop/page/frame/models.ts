import { sysText } from '../../../base/core/system_words.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { pictureCard, press } from '../../../base/page/kit/drawn.js';
import { shortDate, shortDay } from '../../../base/core/dates.js';
import { visit } from '../library/browse.js';
import { firstModel, type Way } from './first_model.js';
import { newEmpty, openOwn } from '../new_models.js';
import { unsavedLine } from '../unsaved.js';
import { hasLibrary, LIBRARY, openPanel, redraw, say } from '../state.js';

function day(at: number): string {
  const days = Math.round((new Date().setHours(0, 0, 0, 0) - new Date(at).setHours(0, 0, 0, 0)) / 86_400_000);
  return days === 0 ? 'Today' : days === 1 ? 'Yesterday' : shortDay(at);
}

async function open(uid: string): Promise<void> {
  const answer = await PLM_MODELS.open(uid);
  if (!answer.ok) say(answer.error, true);
}

const A_PAGE = 80;
let shownCount = A_PAGE;

/** The list of all models, newest first. */
export function modelsScreen(): Drawn {
  const { listed: models, left } = PLM_MODELS.list(shownCount, redraw);
  const ways: Way[] = [
    { label: 'Find me a model', about: 'Search the web for something to print.', go: () => PLM_FINDMODEL() },
    {
      label: 'Open my own 3D file',
      about: sysText`An STL, 3MF, OBJ or GLB from this PC.`,
      go: () => openOwn(),
    },
    ...(hasLibrary()
      ? [
          {
            label: 'New from a starter',
            about: 'A person, an animal or a lump of clay.',
            go: () => {
              openPanel(LIBRARY);
              visit('s:bodies');
            },
          },
        ]
      : []),
    {
      label: 'Start an empty model',
      about: 'An empty plate, and shapes to put on it.',
      go: () => newEmpty(),
    },
  ];
  return el(
    'div#wsModels.models',
    unsavedLine(),
    el(
      'header',
      el(
        'div.grow',
        el('h2', 'Your 3D models'),
        models.length > 0 && el('p.hint', 'Pick one to view it, then click Edit model to change it.'),
      ),
      models.length > 0 && ways.map(({ label, go }) => press(label, go)),
    ),
    models.length > 0
      ? el(
          'div.cards',
          models.map(({ uid, task, name, pic, thumb, at, version }) =>
            pictureCard({
              key: uid,
              picture: thumb,
              name: task,
              title: task,
              look: 'model-card',
              note: [
                el('img.portrait', { src: pic, alt: '' }),
                el('span.clip', { title: shortDate(at) }, [name, day(at)].filter(Boolean).join(' · ')),
                version > 1 && el('span.tag', `v${version}`),
              ],
              onclick: () => void open(uid),
            }),
          ),
        )
      : firstModel(ways),
    left > 0 &&
      press(`Show ${left} older ${left === 1 ? 'model' : 'models'}`, () => {
        shownCount = Infinity;
        redraw();
      }),
  );
}
