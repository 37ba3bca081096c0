import { sysText } from '../../core/system_words.js';
import './kit_page.css';
import { h, type Child } from '../dom.js';
import { button } from './controls.js';
import { dialog } from './dialog.js';
import { exampleScreen } from './kit_screen.js';
import { exampleShop } from './kit_shop.js';

const COLOURS = [
  'night',
  'night-raised',
  'paper',
  'surface',
  'sunken',
  'line',
  'line-strong',
  'ink',
  'ink-soft',
];
const SIGNALS = ['accent', 'accent-edge', 'accent-wash', 'link', 'focus', 'good', 'warn', 'bad'];

/** Shows every control of the kit on one page. Open the office with #kit at the end of its address to see it. */
export function showKit(): void {
  document.querySelector('#app')?.setAttribute('hidden', '');
  document.body.append(
    h(
      'main#kitPage',
      h('h1', 'Design kit'),
      part('Colors', h('div.row', COLOURS.map(swatch)), h('div.row', SIGNALS.map(swatch))),
      part(
        'Words',
        h('h2', 'A title of a dialog'),
        h('h3', 'A title inside it'),
        h('p', 'Running text, with ', h('button.link', 'a link'), ' in it.'),
        h('p.hint', 'A hint: smaller and softer, still easy to read.'),
      ),
      part('Buttons', buttons(), h('div.night.on-night', buttons())),
      part('Fields', fields()),
      part('Choices', choices()),
      part('Surfaces', surfaces()),
      part('News', news()),
      part('Dialogs', dialogs()),
    ),
  );
}

function part(title: string, ...content: Child[]): HTMLElement {
  return h('section', h('h3', title), h('div.stack', content));
}

function swatch(name: string): HTMLElement {
  return h('div.swatch', { style: `--show: var(--${name})` }, name);
}

function buttons(): HTMLElement {
  return h(
    'div.stack',
    h(
      'div.row',
      h('button.btn.primary', 'Send to agent'),
      h('button.btn', 'Attach files'),
      h('button.btn.quiet', 'Copy'),
      h('button.btn.danger', 'Delete'),
      h('button.btn.sign', { 'aria-label': 'Remove' }, '×'),
      h('button.btn.small', 'Run now'),
    ),
    h(
      'div.row',
      h('button.btn.primary', { disabled: true }, 'Send to agent'),
      h('button.btn', { disabled: true }, 'Attach files'),
      h('button.btn.quiet', { disabled: true }, 'Copy'),
      h('button.btn.primary', { 'aria-busy': 'true' }, 'Sending'),
      h('button.btn', { 'aria-busy': 'true' }, 'Stopping…'),
    ),
  );
}

function fields(): HTMLElement {
  return h(
    'div.stack',
    h(
      'label.field',
      h('span', 'Business name'),
      h('input', { placeholder: 'Brightline Renovations' }),
      h('small', 'Your agents sign with it.'),
    ),
    h(
      'label.field',
      h('span', 'Monthly limit'),
      h('input', { inputmode: 'decimal', value: '-4', 'aria-invalid': 'true' }),
      h('small.message.bad', 'The limit is at least $1.'),
    ),
    h('label.field', h('span', 'Runs on'), h('select', h('option', 'Main provider (Claude)'))),
    h('label.field', h('span', "Can't be changed now"), h('input', { value: 'Claude', disabled: true })),
    h('label.field', h('span', 'Task'), h('textarea', { rows: 3, placeholder: 'Describe the task.' })),
  );
}

function choices(): HTMLElement {
  return h(
    'div.stack',
    h('label.check', h('input', { type: 'checkbox', checked: true }), h('span', 'For a 3D model')),
    h('label.check', h('input', { type: 'checkbox' }), h('span', 'Not checked')),
    h('label.check', h('input', { type: 'radio', name: 'kit', checked: true }), h('span', 'Woman')),
    h('label.check', h('input', { type: 'radio', name: 'kit' }), h('span', 'Man')),
    h(
      'label.switch',
      h('input', { type: 'checkbox', role: 'switch', checked: true }),
      h('span', 'Usage counts', h('small', 'Only fixed words, never your text.')),
    ),
    h(
      'label.switch',
      h('input', { type: 'checkbox', role: 'switch' }),
      h('span', sysText`Keep running in the system tray`),
    ),
    h(
      'fieldset.choices',
      ['Contractor', '3D printing business', 'Real estate'].map((name, i) =>
        h('label.choice', h('input', { type: 'radio', name: 'kitCard', checked: i === 0 }), name),
      ),
    ),
  );
}

function surfaces(): HTMLElement {
  return h(
    'div.stack',
    h(
      'div.tabs',
      { role: 'tablist' },
      h('button', { role: 'tab', 'aria-selected': 'true' }, 'Assign'),
      h('button', { role: 'tab', 'aria-selected': 'false' }, 'Inbox ', h('span.badge', 3)),
      h('button', { role: 'tab', 'aria-selected': 'false' }, 'Team'),
    ),
    h('div.card', 'A card holds one thing of a list.'),
    h(
      'div.row',
      h('span.tag', 'edited'),
      h('span.tag.good', 'Approved'),
      h('span.tag.warn', 'Thinking'),
      h('span.tag.bad', "Couldn't finish"),
      h('span.tag.full', '41 · Strong'),
      h('span.tag.open', 'Waiting'),
      h('button.chip', 'Write a quote ✎'),
      h('button.chip', { 'aria-pressed': 'true' }, 'Coral'),
      h('span.chip', 'price-list.pdf', h('button.btn.quiet.sign.small', { 'aria-label': 'Remove' }, '×')),
    ),
    h('details.fold', h('summary', 'A fold'), h('p', 'Opened.')),
  );
}

function news(): HTMLElement {
  return h(
    'div.stack',
    h('p.message', 'Ava is on it.'),
    h('p.message.good', '✓ Connected. Your agents can work with Claude.'),
    h('p.message.bad', 'Type a task first.'),
    h('p', h('span.spinner', 'Testing…')),
    h('div.notice', 'Something worth knowing.'),
    h('div.notice.bad', 'Something that needs care.'),
    h('progress.progress', { value: 0.4 }),
    h('progress.progress'),
    h('p.empty', 'Finished work lands here when an agent walks it to your office.'),
  );
}

function dialogs(): HTMLElement {
  const close = () => (box.hidden = true);
  const box = dialog({
    id: 'kitDialog',
    title: 'Edit agent',
    body: fields(),
    foot: [
      h('p.message', 'News of this dialog.'),
      h('button.btn', { type: 'button', onclick: close }, 'Cancel'),
      h('button.btn.primary', { type: 'submit' }, 'Save'),
    ],
    onsubmit: close,
  });
  const screen = exampleScreen();
  const shop = exampleShop();
  return h(
    'div.row',
    button('Open a dialog', () => (box.hidden = false)),
    button('Open a big screen', () => (screen.hidden = false)),
    button('Open a screen with tabs', () => (shop.hidden = false)),
  );
}
