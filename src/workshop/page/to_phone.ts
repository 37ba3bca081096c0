import { el, markup, type Drawn } from '../../base/page/draw.js';
import { neighbours } from '../../office/page/api.js';
import { modelName, shownModel } from './actions.js';
import { workshop } from './state.js';

/** The phone feature provides the button and the message. Both are empty while no phone is paired. */

const placeOf = (what: string) => `workshop ${workshop.item?.uid ?? ''} ${what}`;
const buttonFor = (what: string, look?: string) =>
  neighbours.phone?.buttonHtml('wsphone', '', placeOf(what), undefined, look);
const pressed = (event: MouseEvent) => (event.target as Element).closest<HTMLElement>('[data-act=wsphone]');

/** A button that sends the model to the phone, as it is on screen. */
export function modelToPhone(): Drawn {
  const button = workshop.editing?.parts.length ? buttonFor('', '') : '';
  if (!button) return null;
  const send = async (event: MouseEvent) => {
    const at = pressed(event);
    if (!at) return;
    const [sid, base, ops] = await shownModel();
    const request = { sid, base, ops, title: modelName(), uid: placeOf('') };
    await neighbours.phone?.send(at, 'send_edit', request);
  };
  return el(
    'section.stack.tight',
    { key: 'phone', onclick: send },
    el('h3', 'On your phone'),
    el('p.hint', 'A light copy of the model, to turn it around and show it to somebody.'),
    el('div', markup(button)),
    markup(neighbours.phone?.messageHtml(placeOf(''))),
  );
}

const FOLDERS: Partial<Record<string, 'photos' | 'videos' | 'game'>> = {
  png: 'photos',
  mp4: 'videos',
  webm: 'videos',
  glb: 'game',
};

/**
 * For a photo, video or game file that was made from the open model: a button below the file's own line in a
 * `ul.files`.
 */
export function madeToPhone(name: string): Drawn {
  const sub = FOLDERS[name.split('.').at(-1)!];
  const button = sub && workshop.editing && buttonFor(name);
  if (!button) return null;
  const send = (event: MouseEvent) => {
    const at = pressed(event);
    const { sid } = workshop.editing!;
    if (at)
      void neighbours.phone?.send(at, 'send_motion', {
        sid,
        sub,
        name,
        title: modelName(),
        uid: placeOf(name),
      });
  };
  return el(
    'li.to-phone',
    { key: `phone ${name}`, onclick: send },
    markup(button),
    markup(neighbours.phone?.messageHtml(placeOf(name))),
  );
}
