import { attempt } from '../../../base/page/attempt.js';
import type { KeyName } from '../../../ai/core/providers.js';
import type { EngineState } from '../../../engine/core/channels.js';
import { EST_CREDITS, MESHY_PRICE } from '../../../threed/core/meshy_price.js';
import { TRIPO_PRICE } from '../../../threed/core/tripo_price.js';
import { h } from '../../../base/page/dom.js';
import { button, say } from '../../../base/page/kit/controls.js';
import { neighbours } from '../neighbours.js';
import { savedKeys } from '../state/keys.js';
import { engineLook } from './engine_line.js';
import { leaveSettings } from './leave.js';
import { creditLine, testKey } from './key_test.js';

const MESHY_KEYS = 'https://www.meshy.ai/settings/api';

/** Path of the Models folder, or '' until the back end has answered. */
let folder = '';

const engineLine = h('p.message', { role: 'status' });
const engineButton = button('Set up the 3D engine now', () => setUp());
const engineBar = h('progress.progress', { max: 100, hidden: true, 'aria-label': '3D engine set-up' });
const guideButton = button('Show me how to make my first print', startGuide);
const guide = h(
  'div',
  guideButton,
  h('p.hint', 'A 5-minute walkthrough: pick your printer and a design, make it yours, and get a print file.'),
);

export const tripoKey = keyInput('tripoKey');
export const meshyKey = keyInput('meshyKey');
const tripoLine = h('p.message', { role: 'status' });
const meshyLine = h('p.message', { role: 'status' });

export const workshopPart = [
  h('div.stack', engineLine, engineBar, h('div.row', engineButton)),
  guide,
  h(
    'label.field',
    h('span', 'Tripo API key (optional)'),
    tripoKey,
    h(
      'small',
      'Gives the 3D designer lifelike sculpted parts, such as faces and animals. Tripo bills you about ' +
        `${TRIPO_PRICE} per sculpted part. You can start without it. Create a key at platform.tripo3d.ai → API Keys.`,
    ),
  ),
  h(
    'div.row',
    button('Test Tripo key', () => test('tripo', tripoKey, tripoLine)),
    tripoLine,
  ),
  h(
    'label.field',
    h('span', 'Meshy API key (optional)'),
    meshyKey,
    h(
      'small',
      'Turns your pictures into 3D models. Needs a paid Meshy plan; one model takes about ' +
        `${EST_CREDITS} credits, roughly ${MESHY_PRICE}. ` +
        'Create a key at meshy.ai → Settings → API.',
    ),
  ),
  h(
    'div.row',
    button('Test Meshy key', () => test('meshy', meshyKey, meshyLine)),
    button('Get a Meshy key', () => plm.app.open(MESHY_KEYS)),
    meshyLine,
  ),
];

function keyInput(id: string): HTMLInputElement {
  return h(`input#${id}`, { type: 'password', autocomplete: 'off', spellcheck: 'false' });
}

/** Updates the section to the saved keys and the state of the 3D engine. */
export async function sync3d(): Promise<void> {
  readyForKey(tripoKey, tripoLine, 'tripo', 'Tripo');
  readyForKey(meshyKey, meshyLine, 'meshy', 'Meshy');
  guide.hidden = !neighbours.guide;
  try {
    const status = await plm.t3d.status();
    folder = status.dir;
    engineUi(status);
  } catch {
    // The back end doesn't answer: keep showing the last known state.
  }
}

function readyForKey(box: HTMLInputElement, line: HTMLElement, name: KeyName, label: string): void {
  box.value = '';
  box.placeholder = savedKeys[name]
    ? 'Saved and encrypted. Paste a new key to replace it.'
    : `Paste your ${label} key`;
  say(line);
}

function engineUi(status: Parameters<typeof engineLook>[0]): void {
  const look = engineLook(status, folder);
  say(engineLine, look.text, look.error ? 'bad' : '');
  engineButton.hidden = !look.button;
  engineButton.textContent = look.button;
  engineBar.hidden = look.bar === null;
  engineBar.value = look.bar ?? 0;
}

async function setUp(): Promise<void> {
  engineUi({ state: 'downloading', pct: 0 });
  const answer = await attempt(
    plm.t3d.engineSetup(),
    "The 3D engine couldn't be set up. Try again, or restart Pelmora.",
  );
  const state: EngineState = answer.ok ? { state: 'ready' } : { state: 'error', error: answer.error ?? '' };
  engineUi(state);
}

async function test(name: 'tripo' | 'meshy', box: HTMLInputElement, line: HTMLElement): Promise<void> {
  say(line, 'Testing…');
  const answer = await testKey(name, box.value.trim());
  say(line, creditLine(name, answer), answer.ok ? 'good' : 'bad');
}

async function startGuide(): Promise<void> {
  if (await leaveSettings()) neighbours.guide?.start();
}

plm.t3d.onEngine((state) => engineUi(state));
engineButton.hidden = true;

/** Moves to the Meshy key field, for a screen that needs the key. `hint` tells the owner why. */
export function askForMeshyKey(hint = ''): void {
  say(meshyLine, hint);
  meshyKey.scrollIntoView({ block: 'center' });
  meshyKey.focus({ preventScroll: true });
}
