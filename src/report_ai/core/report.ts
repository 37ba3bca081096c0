import { SUPPORT_EMAIL, SUPPORT_PAGE } from '../../base/core/maker.js';
import { clean, cut, oneLine } from './clean.js';

export const REPORT_FAILED = `The report couldn't be made. Please email us at ${SUPPORT_EMAIL} and tell us what went wrong.`;

const SUBJECT = 'Report an AI answer (Pelmora)';
const OPENING = 'I want to report a problem with an AI answer in Pelmora.';
/** In characters. Some email apps cut off or refuse longer links. */
const MAILTO_MAX = 1900;
const LATEST = 8.64e15;

const WRITTEN = 'Written answer';
const KINDS = new Map([
  ['text', WRITTEN],
  ['img', 'Picture'],
  ['3d', '3D model'],
  ['studio', '3D Studio result'],
  ['helper', '3D Workshop helper plan'],
]);

/** An AI answer, and what the owner finds wrong with it (`note`). */
export interface ReportRequest {
  kind: string;
  agent: string;
  provider: string;
  model: string;
  task: string;
  answer: string;
  at: number;
  note: string;
  /** Whether the report contains the task and the answer. */
  include: boolean;
}
type Given = { readonly [M in keyof ReportRequest]?: unknown };

interface Report {
  /** The whole report, to copy. */
  text: string;
  mailto: string;
  /** Whether the report fits into the email link. */
  fits: boolean;
}

/** Writes the report. Checks every field of `about`, because it comes from the page. */
export function build(
  about: Given,
  { version, store, now }: { version: string; store: boolean; now: number },
): Report {
  const answer = about.include === false ? '' : clean(about.answer, 6000);
  const head = headOf(about, version, store, now);
  const body = (start: string) => [...head, ...tailOf(about, start)].join('\n');

  let length = Math.min(1200, answer.length);
  let mailto = mailLink(body(cut(answer, length)));
  while (mailto.length > MAILTO_MAX && length > 0) {
    length = Math.max(0, length - 150);
    mailto = mailLink(body(cut(answer, length) + (length < answer.length ? ' …' : '')));
  }
  const fits = mailto.length <= MAILTO_MAX;
  return {
    text: `${SUBJECT}\n\n${body(cut(answer, 2500))}`,
    mailto: fits
      ? mailto
      : mailLink(`${OPENING}\n\n(The report was too long for an email link. Paste the copied report here.)`),
    fits,
  };
}

function headOf(about: Given, version: string, store: boolean, now: number): string[] {
  const provider = oneLine(about.provider, 40);
  const model = oneLine(about.model, 60);
  const at = Number(about.at);
  const when = new Date(at > 0 && at < LATEST ? at : now).toISOString();
  return [
    OPENING,
    '',
    `What's wrong: ${clean(about.note, 1500) || '(please describe)'}`,
    '',
    "--- Details (you can delete anything you don't want to send) ---",
    `Agent: ${oneLine(about.agent, 60) || 'Agent'}`,
    `Type: ${KINDS.get(String(about.kind)) ?? WRITTEN}`,
    ...(provider ? [`AI it runs on: ${provider}${model && ` (${model})`}`] : []),
    `When: ${when.slice(0, 10)} ${when.slice(11, 16)} UTC`,
    `App: Pelmora ${oneLine(version, 20)} (${store ? 'Microsoft Store' : 'direct download'})`,
  ];
}

function tailOf(about: Given, start: string): string[] {
  if (about.include === false) return ['', '(Task and answer not included.)'];
  const task = clean(about.task, 600) || '(none)';
  return ['', `Task: ${task}`, '', `Answer (start): ${start || '(no text)'}`];
}

function mailLink(body: string): string {
  return `${mailStart()}${encodeURIComponent(SUBJECT)}&body=${encodeURIComponent(body)}`;
}

function mailStart(): string {
  return `mailto:${SUPPORT_EMAIL}?subject=`;
}

/** Whether a report may open this link: only the support page and emails to support are allowed. */
export function allowedOpen(link: string): boolean {
  return link === SUPPORT_PAGE || (link.startsWith(mailStart()) && link.length <= MAILTO_MAX + 200);
}
