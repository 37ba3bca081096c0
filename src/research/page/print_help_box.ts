import { calls } from '../../base/page/bridge.js';
import { fill, h } from '../../base/page/dom.js';
import { fields, list, text } from '../../base/core/read.js';
import { button, field, say } from '../../base/page/kit/controls.js';
import { dialog } from '../../base/page/kit/dialog.js';
import { onEscape } from '../../base/page/kit/escape.js';
import { mdHtml } from '../../office/core/md.js';
import { neighbours } from '../../office/page/api.js';
import { ABOUT_A_CENT } from '../core/price.js';
import { printHelper } from '../core/print_help.js';
import type { Live } from './live.js';
import { printHelp } from './print_help.js';
import { noteLine, sourceList } from './sources.js';

const printers = calls<{ presets(): unknown }>('printer');

/** Creates the Ask print help dialog. Returns the function that opens it. */
export function printHelpBox(live: Live): () => void {
  const { office } = live;
  const portrait = h('img.portrait', { alt: '' });
  const helper = h('p');
  const problem = h('textarea', {
    rows: 4,
    maxlength: 1200,
    placeholder: "Example: The first layer doesn't stick and the corners lift up.",
  });
  const printer = picker('printer');
  const material = picker('material');
  const mode = h('p.hint');
  const guide = h(
    'p.hint',
    'New to 3D printing? ',
    h(
      'button.link#obHelpLink',
      {
        type: 'button',
        onclick: () => {
          box.hidden = true;
          neighbours.guide?.start();
        },
      },
      'Show me how to make my first print, step by step.',
    ),
  );
  const output = h('div.rs-answer', { hidden: true });
  const line = h('p.message', { role: 'status' });
  const ask = h('button.btn.primary', { type: 'submit' }, 'Ask print help');
  const close = onEscape(button('Close', () => (box.hidden = true)));
  close.id = 'rhClose';

  const box = dialog({
    id: 'rhBox',
    title: 'Ask print help',
    size: 'wide',
    body: h(
      'div.stack',
      h('div.rs-who', portrait, helper),
      field('What goes wrong?', problem),
      h('div.rs-pair', field('Printer', printer.select), field('Material', material.select)),
      mode,
      guide,
      output,
    ),
    foot: [line, close, ask],
    onsubmit: () => void answer(),
  });
  problem.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    void answer();
  });

  function sayMode(): void {
    mode.textContent = live.available
      ? `Checks the web first and shows sources (${ABOUT_A_CENT}).`
      : 'Live Research is off, so answers are from the AI only (not checked online).';
  }

  async function readPresets(): Promise<void> {
    const presets = fields(await printers.presets().catch(() => null));
    if (!Array.isArray(presets.printers)) return;
    printer.take(presets, 'printers');
    material.take(presets, 'materials');
  }

  async function answer(): Promise<void> {
    if (ask.disabled) return;
    const words = problem.value.trim();
    if (words.length < 6) {
      say(line, 'Describe what goes wrong, like "the first layer doesn\'t stick".', 'bad');
      problem.focus();
      return;
    }
    ask.disabled = true;
    output.hidden = true;
    const wait = (what: string) => fill(line, h('span.spinner', what));
    say(line);
    wait(live.available ? 'Looking it up on the web…' : 'Thinking…');
    try {
      const help = await printHelp(
        live,
        { problem: words, printer: printer.name(), material: material.name() },
        wait,
      );
      if (!help.ok) {
        say(line, help.error, 'bad');
        // Only errors need a notification, because answers are saved in the Inbox.
        if (box.hidden) office.note(`Print help: ${help.error}`, true);
        return;
      }
      say(line, 'Saved in your Inbox too.', 'good');
      const answerText = h('div.md');
      answerText.innerHTML = mdHtml(help.text);
      fill(
        output,
        h(
          'span.tag',
          { class: help.checked ? 'good' : '' },
          help.checked ? 'Checked online' : 'Not checked online',
        ),
        noteLine(help.note),
        answerText,
        sourceList(help.sources, help.checked),
      );
      output.hidden = false;
      // Doesn't scroll if the owner is already typing the next question.
      if (problem.value.trim() === words) output.scrollIntoView({ block: 'start' });
    } finally {
      ask.disabled = false;
    }
  }

  return () => {
    const id = printHelper(office.S.team, office.IDS);
    portrait.hidden = !id;
    if (id) portrait.src = office.pic(id);
    helper.textContent = `${(id && office.S.team[id]?.name) || 'Your print helper'} answers with step-by-step fixes.`;
    guide.hidden = !neighbours.guide;
    if (!ask.disabled) say(line);
    sayMode();
    box.hidden = false;
    void readPresets();
    void live.refresh().then(sayMode);
    setTimeout(() => problem.focus(), 30);
  };
}

/**
 * Creates a list of printers or materials. If the owner saves another printer or material elsewhere, it is selected
 * here, too. Until then, a choice that was made here stays.
 */
function picker(what: 'printer' | 'material') {
  const select = h('select', h('option', { value: '' }, 'Not sure / other'));
  let filled = false;
  let savedBefore = '';
  return {
    select,
    name: () => (select.value ? (select.selectedOptions[0]?.textContent ?? '') : ''),
    take(presets: Record<string, unknown>, listed: 'printers' | 'materials'): void {
      if (!filled) {
        const rows = list(presets[listed]).map(fields);
        select.append(...rows.map(({ id, name }) => h('option', { value: text(id) }, text(name))));
        filled = true;
      }
      const saved = presets.saved === true ? text(fields(presets.last)[what]) : '';
      if (saved && saved !== savedBefore) select.value = saved;
      savedBefore = saved;
    },
  };
}
