import { PROV, PROVIDERS } from '../../../ai/core/providers.js';
import { sysText } from '../../../base/core/system_words.js';
import { attempt } from '../../../base/page/attempt.js';
import { h } from '../../../base/page/dom.js';
import { button, say } from '../../../base/page/kit/controls.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { refreshKeys } from '../state/keys.js';
import { forgetTypedKeys } from './providers.js';
import { sync3d } from './workshop_part.js';

const line = h('p.message', { role: 'status' });
const FAILED = "Pelmora couldn't remove the keys. Restart Pelmora and try again.";

export const forgetLine = line;
export const forgetPart = [
  h(
    'div.row',
    button('Forget my saved AI keys', () => forget(), 'danger'),
    line,
  ),
  h(
    'p.hint',
    sysText`Removes every AI key saved on this PC: ${PROVIDERS.map((id) => PROV[id].label).join(', ')}, Tripo, Meshy and Live ` +
      'Research. Your team and inbox stay.',
  ),
];

async function forget(): Promise<void> {
  say(line);
  const sure = await office.confirm({
    title: 'Remove all your AI keys?',
    text:
      sysText`Every AI key saved on this PC is removed. Your agents can't work until you paste a key again. Your team and ` +
      'inbox stay.',
    yes: 'Remove all keys',
  });
  if (!sure) return;
  const answer = await attempt(plm.keys.forgetAll(), FAILED);
  if (!answer.ok) {
    say(line, answer.error || FAILED, 'bad');
    return;
  }
  await refreshKeys();
  forgetTypedKeys();
  await sync3d();
  changed('keys', 'team');
  const research = document.querySelector<HTMLInputElement>('#rsKey');
  if (research) {
    research.value = '';
    research.placeholder = 'Paste your research key';
  }
  say(line, sysText`Done. No AI keys are saved on this PC now.`);
}
