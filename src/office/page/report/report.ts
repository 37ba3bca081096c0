import { sysText } from '../../../base/core/system_words.js';
import { copyText } from '../../../base/page/clipboard.js';
import { SUPPORT_EMAIL } from '../../../base/core/maker.js';
import { isRecord } from '../../../base/core/result.js';
import { h } from '../../../base/page/dom.js';
import { button, say, tick } from '../../../base/page/kit/controls.js';
import { dialog, openOver } from '../../../base/page/kit/dialog.js';
import { onEscape } from '../../../base/page/kit/escape.js';
import { REPORT_FAILED } from '../../../report_ai/core/report.js';
import { readable } from '../../core/for_you.js';
import type { InboxItem } from '../../core/state.js';
import { provide } from '../actions.js';
import { changed } from '../events.js';
import { provName, provOf } from '../state/keys.js';
import { S } from '../state/office.js';

/** An answer of the 3D Workshop's robot helper: a plan of the steps it suggests. */
interface HelperPlan {
  agent: string;
  provider?: string;
  model?: string;
  task: string;
  text: string;
  at: number;
}

declare global {
  /** Lets the 3D Workshop open the report dialog for an answer of its robot helper. */
  var PLM_REPORT: { on(): boolean; open(plan: HelperPlan): void };
}

let on = false;
/** Whether this version of Pelmora lets owners report AI answers. */
export const reportOn = (): boolean => on;

type About = Omit<ReturnType<typeof aboutItem>, 'kind'> & { kind: string };
let about: About | null = null;

const note = h('textarea.input#raNote', {
  rows: 3,
  maxlength: 1500,
  placeholder: "Example: The prices are wrong. Or: The picture isn't appropriate.",
});
const include = h('input#raInclude', { type: 'checkbox', checked: true });
const line = h('p.message#raMsg', { role: 'status' });

const box = dialog({
  id: 'raBox',
  title: 'Report a problem with this AI answer',
  body: h(
    'div.stack',
    h(
      'p.hint',
      "AI can get things wrong, or say something harmful, offensive or unsafe. Tell us what's wrong and we'll look " +
        `into it. You send the report from your own email app to ${SUPPORT_EMAIL}, so you see everything before it goes.`,
    ),
    h('label.field', h('span', "What's wrong?"), note),
    tick(include, 'Include the task and the start of the answer (so we can see what happened)'),
    h(
      'p.hint',
      sysText`No email app on this PC? Click `,
      h('strong', 'Copy the report'),
      ', then paste it into the form on our ',
      h('a#raPage', { href: '#', onclick: openPage }, 'support page'),
      '.',
    ),
    line,
  ),
  foot: [
    onEscape(button('Close', close)),
    button('Copy the report', () => copyReport()),
    button('Email it to us', () => email(), 'primary'),
  ],
});
function aboutItem(item: InboxItem) {
  const provider = provOf(item.id);
  return {
    kind: item.kind ?? 'text',
    agent: S.team[item.id]?.name || 'Agent',
    provider: item.kind === 'img' ? '' : provName(provider),
    model: item.kind ? '' : (S.settings.model[provider] ?? ''),
    task: item.task,
    answer: readable(item.text),
    at: item.at,
  };
}

function aboutPlan({ agent, provider, model = '', task, text, at }: HelperPlan): About {
  return {
    kind: 'helper',
    agent,
    provider: provider ? provName(provider) : '',
    model,
    task,
    answer: text,
    at,
  };
}

function open(what: About): void {
  about = what;
  note.value = '';
  include.checked = true;
  say(line);
  openOver(box);
  setTimeout(() => note.focus(), 30);
}

function close(): void {
  box.hidden = true;
  about = null;
}

interface Answered {
  ok: boolean;
  text?: string;
  error?: string;
  fits?: boolean;
}

/**
 * Has the back end write the report, and open an email or the support page if `how` says so. Returns null if
 * the dialog was closed.
 */
async function prepareReport(how?: 'email' | 'page'): Promise<Answered | null> {
  if (!about) return null;
  line.classList.remove('bad');
  try {
    const request = { ...about, note: note.value, include: include.checked };
    const answered: unknown = await plm.app.reportAi(request, how);
    if (isRecord(answered)) return answered as unknown as Answered;
  } catch {
    // Handled below, like any other failure.
  }
  return { ok: false, error: REPORT_FAILED };
}

function sayError(error?: string): void {
  say(line, error || REPORT_FAILED, 'bad');
}

async function copyReport(): Promise<void> {
  const answered = await prepareReport();
  if (!answered) return;
  if (!answered.text) sayError(answered.error);
  else if (await copyText(answered.text))
    say(line, `Copied. Paste it into the form on the support page, or into an email to ${SUPPORT_EMAIL}.`);
  else sayError(`Couldn't copy. Email us at ${SUPPORT_EMAIL} instead.`);
}

async function email(): Promise<void> {
  const answered = await prepareReport('email');
  if (!answered) return;
  // Copy the text as well, because some email apps open without it.
  if (answered.text) await copyText(answered.text);
  if (!answered.ok) sayError(answered.error);
  else if (answered.fits)
    say(
      line,
      'Your email app should open with the report filled in. Press Send there. Thanks for telling us.',
    );
  else
    say(
      line,
      "Your email app should open. The report was too long for it, so it's copied: paste it into the email, then press Send.",
    );
}

async function openPage(event: Event): Promise<void> {
  event.preventDefault();
  const answered = await prepareReport('page');
  if (answered && !answered.ok) sayError(answered.error);
}

plm.app
  .info()
  .then((info) => {
    on = info.reportAi;
    if (on) changed('inbox');
  })
  .catch(() => {});

globalThis.PLM_REPORT = {
  on: reportOn,
  open: (plan) => {
    if (on && isRecord(plan)) open(aboutPlan(plan));
  },
};
provide({
  openReportAi: (item) => {
    if (on && item) open(aboutItem(item));
  },
});
