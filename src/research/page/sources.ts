import { h } from '../../base/page/dom.js';
import { say } from '../../base/page/kit/controls.js';
import type { ResearchSource } from '../../office/core/job.js';
import { back, reach } from './live.js';

const MOST = 8;

/** Saved with an office that may come from anywhere. */
function shown(sources: ResearchSource[] = []): { url: string; domain: string; title: string }[] {
  return sources
    .filter(({ url }) => typeof url === 'string' && /^https?:\/\//i.test(url))
    .slice(0, MOST)
    .map(({ url, domain, title }) => ({
      url,
      domain: String(domain || url),
      title: String(title || domain || url),
    }));
}

/** A button that opens a web page from outside in the owner's browser. */
export function linkButton(
  what: 'button.chip' | 'button.btn' | 'button.rs-source',
  url: string,
  title: string,
) {
  return h(what, { type: 'button', title, 'data-web': url });
}

/** The sources in one row. */
export function chips(sources?: ResearchSource[]): HTMLElement | undefined {
  const list = shown(sources);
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

/** The sources under an answer; `checked` false says that there are none because nobody looked. */
export function sourceList(sources?: ResearchSource[], checked?: boolean): HTMLElement | undefined {
  const list = shown(sources);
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

/** For copies and exports. */
export function plainSources(sources?: ResearchSource[]): string {
  const list = shown(sources);
  if (!list.length) return '';
  return ['\n\nSources:', ...list.map(({ url, title }, i) => `${i + 1}. ${title} - ${url}`)].join('\n');
}

/** Opens every link from the web, wherever on the page it is shown. */
export function openLinks(note: (message: string, isError: boolean) => void): void {
  document.addEventListener('click', (event) => {
    const link = (event.target as Element).closest<HTMLElement>('[data-web]');
    if (!link) return;
    event.preventDefault();
    void open(link, note);
  });
}

async function open(link: HTMLElement, note: (message: string, isError: boolean) => void): Promise<void> {
  const answer = await reach(back.open(link.dataset.web!));
  if (answer.ok || !answer.error) return;
  const line = lineFor(link);
  if (line) say(line, answer.error, 'bad');
  else note(answer.error, true);
}

/** Where an error is seen next to what was clicked. */
function lineFor(link: HTMLElement): HTMLElement | null {
  const box = link.closest('.modal, #rsWeekly');
  if (box) return box.querySelector<HTMLElement>('.message[role="status"]');
  const row = link.closest('.entry');
  if (!row) return null;
  const line = row.querySelector<HTMLElement>('.rs-said') ?? h('p.message.rs-said', { role: 'status' });
  row.append(line);
  return line;
}
