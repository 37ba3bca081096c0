import { h } from '../../base/page/dom.js';
import { say } from '../../base/page/kit/controls.js';
import type { ResearchSource } from '../../office/core/job.js';
import { backEnd, reach } from './live.js';

const MOST = 8;

/**
 * Returns the sources that are safe to show. They are saved in the office, which may come from somebody else's
 * backup.
 */
function safeSources(sources: ResearchSource[] = []): { url: string; domain: string; title: string }[] {
  return sources
    .filter(({ url }) => typeof url === 'string' && /^https?:\/\//i.test(url))
    .slice(0, MOST)
    .map(({ url, domain, title }) => ({
      url,
      domain: String(domain || url),
      title: String(title || domain || url),
    }));
}

/** Creates a button that opens a web page in the owner's browser. openLinks() handles its clicks. */
export function linkButton(
  what: 'button.chip' | 'button.btn' | 'button.rs-source',
  url: string,
  title: string,
) {
  return h(what, { type: 'button', title, 'data-web': url });
}

/** Returns the sources as a row of buttons. */
export function chips(sources?: ResearchSource[]): HTMLElement | undefined {
  const list = safeSources(sources);
  if (!list.length) return undefined;
  return h(
    'div.rs-chips',
    h('strong', 'Sources'),
    list.map(({ url, domain, title }, i) => {
      const chip = linkButton('button.chip', url, `${title} (opens in your browser)`);
      chip.append(`[${i + 1}] ${domain.slice(0, 40)}`);
      return chip;
    }),
  );
}

/**
 * Returns the list of sources for an answer. Without sources, and with `checked` false, returns a note that nothing
 * was looked up.
 */
export function sourceList(sources?: ResearchSource[], checked?: boolean): HTMLElement | undefined {
  const list = safeSources(sources);
  if (!list.length)
    return checked === false
      ? h('p.hint', 'Not checked online: this answer is from the AI only.')
      : undefined;
  return h(
    'section.rs-sources',
    h('h4', 'Sources'),
    h(
      'ol',
      list.map(({ url, domain, title }) => {
        const source = linkButton('button.rs-source', url, 'Opens in your browser');
        source.append(h('strong', title), ' ', h('small', domain));
        return h('li', source);
      }),
    ),
    h('p.hint', 'From the web: check anything important on the page itself.'),
  );
}

export function noteLine(note?: string): HTMLElement | undefined {
  return note ? h('p.rs-note', note.slice(0, 300)) : undefined;
}

/** Returns the sources as plain text, for copies and exports. */
export function plainSources(sources?: ResearchSource[]): string {
  const list = safeSources(sources);
  if (!list.length) return '';
  return ['\n\nSources:', ...list.map(({ url, title }, i) => `${i + 1}. ${title} - ${url}`)].join('\n');
}

/** Handles clicks on every button from linkButton(), wherever it is on the page. */
export function openLinks(note: (message: string, isError: boolean) => void): void {
  document.addEventListener('click', (event) => {
    const link = (event.target as Element).closest<HTMLElement>('[data-web]');
    if (!link) return;
    event.preventDefault();
    void open(link, note);
  });
}

async function open(link: HTMLElement, note: (message: string, isError: boolean) => void): Promise<void> {
  const answer = await reach(backEnd.open(link.dataset.web!));
  if (answer.ok || !answer.error) return;
  const line = lineFor(link);
  if (line) say(line, answer.error, 'bad');
  else note(answer.error, true);
}

/** Returns the line for error messages that is nearest to a clicked link, or null if there is none. */
function lineFor(link: HTMLElement): HTMLElement | null {
  const box = link.closest('.modal, #rsWeekly');
  if (box) return box.querySelector<HTMLElement>('.message[role="status"]');
  const row = link.closest('.entry');
  if (!row) return null;
  const line = row.querySelector<HTMLElement>('.rs-said') ?? h('p.message.rs-said', { role: 'status' });
  row.append(line);
  return line;
}
