import { attempt } from '../../base/page/attempt.js';
import { $, h } from '../../base/page/dom.js';
import { button, say } from '../../base/page/kit/controls.js';
import { codeBox } from './code_box.js';
import { mayJoin } from './may_join.js';
import { letIn } from './swap.js';

const ASK = 'Type the sync code from Settings › Sync across computers there:';

const typed = codeBox(ASK, () => void bring(), 'ABCDE-12345-…');
const go = button('Bring over my office', () => void bring());
const message = h('p.message', { role: 'status' });
const line = $('#wzSync');

line.append(
  h(
    'details.fold',
    h('summary', 'Already use Pelmora on another computer?'),
    h('div.stack.sync-bring', h('p', ASK), h('div.row', typed, go), message),
  ),
);
line.hidden = !PLM_SYNC.fresh();

/** The office arrives while the call runs, and the page then loads again with it. */
async function bring(): Promise<void> {
  if (go.ariaBusy || !(await mayJoin(typed.value))) return;
  go.ariaBusy = 'true';
  say(message, 'Bringing over your office…');
  const answer = await attempt(
    letIn('yes', () => plm.sync.join(typed.value)),
    'Something went wrong. Try again, or restart Pelmora.',
  );
  go.ariaBusy = null;
  if (answer.ok) say(message, 'Your computers are connected. Your office appears here in a moment.', 'good');
  else say(message, answer.error, 'bad');
}
