import { fill, h } from '../../../base/page/dom.js';
import { money } from '../../../base/core/money.js';
import { LOOKUP_PRICE } from '../../../research/core/price.js';
import { MESHY_USD } from '../../../threed/core/meshy_price.js';
import { isPhoto } from '../../core/attach.js';
import { HIRES, ROOMS, typeOf } from '../../core/templates/index.js';
import { office, provide } from '../actions.js';
import { whenChanged } from '../events.js';
import { neighbours } from '../neighbours.js';
import { HIRE_ON, IDS, pic } from '../room/agents.js';
import { S } from '../state/office.js';
import { costNote, priceOfFiles } from '../state/spend.js';
import { fillTask } from './fill_task.js';
import { pending } from './files.js';
import * as form from './form.js';
import { triedAgain } from './tried_again.js';
import { renderIdeas } from './ideas.js';

/** Prefix in the agent list for a hire who can be turned on, such as "lock:18". */
const LOCK = 'lock:';

/** The agent chosen in the form, or null if it is a hire who isn't turned on yet. */
export function chosenAgent(): string | null {
  return form.agentSel.value.startsWith(LOCK) ? null : form.agentSel.value;
}

/** The agent to choose once the list is filled, which happens after the office has loaded. */
let agentToChoose = '';
export function chooseFirst(agent: string): void {
  agentToChoose = agent;
}

function renderAgentSelect(): void {
  const before = agentToChoose || form.agentSel.value;
  const offered = Object.keys(HIRES).filter(isOffered);
  fill(
    form.agentSel,
    IDS.map((id) => h('option', { value: id }, `${id} · ${S.team[id]?.name} (${ROOMS[id]})`)),
    offered.map((id) => h('option', { value: LOCK + id }, `+ ${HIRES[id]!.agent[0]} (free, turn on)`)),
  );
  const values = [...form.agentSel.options].map((option) => option.value);
  const joined = before.replace(LOCK, '');
  form.agentSel.value = values.includes(before) ? before : values.includes(joined) ? joined : '01';
  setRole();
}

function isOffered(id: string): boolean {
  const { optIn, templates } = HIRES[id]!;
  return (
    optIn === true &&
    !HIRE_ON[id] &&
    neighbours.manager !== undefined &&
    (templates?.includes(typeOf(S.settings.biz)) ?? true)
  );
}

/** Updates the form for the chosen agent: their instructions, price, options and ready-made tasks. */
export function setRole(): void {
  const id = chosenAgent();
  neighbours.keywords?.role(id);
  neighbours.manager?.role(id);
  const hire = id ? undefined : HIRES[form.agentSel.value.slice(LOCK.length)];
  form.lockCard.hidden = id !== null;
  // Safe HTML, made by the Business Manager's page script.
  form.lockCard.innerHTML = id ? '' : (neighbours.manager?.lockCardHtml() ?? '');
  form.face.src = pic(id ?? form.agentSel.value.slice(LOCK.length));
  assignExtras();
  const instr = id ? S.team[id]!.instr : hire!.agent[1];
  form.roleLine.textContent = instr;
  form.roleLine.title = instr;
  showCost();
  nameSend();
  renderIdeas(id);
}

function showCost(): void {
  const id = chosenAgent();
  if (form.asksMeshy()) {
    form.costLine.textContent = `Meshy makes a 3D model of one picture for about ${money(MESHY_USD)}. It sees only the picture: your words set just the size.`;
    return;
  }
  const price = id && priceOfFiles(id, pending);
  const files = price ? ` The attached files add about ${price}.` : '';
  form.costLine.textContent = id ? costNote(id) + lookupNote(id) + files : '';
}

function lookupNote(id: string): string {
  const { research } = neighbours;
  return research?.isOn(id) && research.available() ? ` Live Research adds ${LOOKUP_PRICE} per lookup.` : '';
}

/** Shows the options that only some agents and files have. */
function assignExtras(): void {
  const agent = S.team[chosenAgent() ?? ''];
  form.pictureRow.hidden = !(agent?.t3d && pending.some(isPhoto));
  form.for3dRow.hidden = !agent?.img;
}

export function nameSend(): void {
  const once = form.repeat.value === 'once';
  form.whenRow.hidden = once;
  form.weekday.hidden = form.repeat.value !== 'weekly';
  // For a hire who isn't turned on, the primary button is in the card above.
  form.sendButton.classList.toggle('primary', chosenAgent() !== null);
  form.sendButton.textContent = !chosenAgent() ? 'Turn on' : once ? 'Send to agent' : 'Save schedule';
}

provide({
  chooseAgent(id, task, extra) {
    office.showTab('assign');
    agentToChoose = '';
    if (id) form.agentSel.value = id;
    setRole();
    if (task !== undefined) fillTask(task);
    triedAgain(id, task, extra);
    form.taskBox.focus();
  },
});

form.pictureUse.addEventListener('change', showCost);
whenChanged('agents', renderAgentSelect);
whenChanged('team', renderAgentSelect);
whenChanged('keys', setRole);
whenChanged('files', () => {
  assignExtras();
  showCost();
});
