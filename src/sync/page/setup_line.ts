import { attempt } from '../../base/page/attempt.js';
import { $, h } from '../../base/page/dom.js';
import { button, say } from '../../base/page/kit/controls.js';
import { codeBox } from './code_box.js';
import { mayJoin } from './may_join.js';
import { allowLoading } from './swap.js';

const ASK = 'Type the sync code from Settings › Sync across computers there:';

const codeInput = codeBox(ASK, () => void bring(), 'ABCDE-12345-…');
const bringButton = button('Bring over my office', () => void bring());
const message = h('p.message', { role: 'status' });
const line = $('#wzSync');

line.append(
  h(
    'details.fold',
    h('summary', 'Already use Pelmora on another computer?'),
    h('div.stack.sync-bring', h('p', ASK), h('div.row', codeInput, bringButton), message),
  ),
);
line.hidden = !PLM_SYNC.fresh();

/** The office arrives during the call to `join`, and the page then reloads by itself to show it. */
async function bring(): Promise<void> {
  if (bringButton.ariaBusy || !(await mayJoin(codeInput.value))) return;
  bringButton.ariaBusy = 'true';
  say(message, 'Bringing over your office…');
  const answer = await attempt(
    allowLoading('yes', () => plm.sync.join(codeInput.value)),
    'Something went wrong. Try again, or restart Pelmora.',
  );
  bringButton.ariaBusy = null;
  if (answer.ok) say(message, 'Your computers are connected. Your office appears here in a moment.', 'good');
  else say(message, answer.error, 'bad');
}
