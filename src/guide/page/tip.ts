import { h } from '../../base/page/dom.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import type { EngineState } from '../../engine/core/channels.js';
import type { Size } from '../../models/core/model.js';
import type { PrinterCalls } from '../../printer/core/channels.js';
import { OTHER, printerModel, shortName, slicerFor } from '../../printer/core/tables.js';
import { plateFields } from '../../printer/page/api.js';
import type { Seen } from './see.js';
import { STEPS, type GuideRun, type Step } from './steps.js';
import { engineLine, textOf, titleOf } from './words.js';

export type Known = Extract<ReturnType<PrinterCalls['presets']>, { ok: true }>;

/** What the buttons of the tip do. */
export type Actions = Record<
  'next' | 'doIt' | 'skip' | 'finish' | 'helper' | 'studio' | 'agents' | 'key',
  () => void
> & { pick: (printer: string) => void; measure: (plate: Size) => void };

interface Shown {
  run: GuideRun;
  seen: Seen;
  now: number;
  known: Known | null;
  engine: EngineState;
  hasKey: boolean;
  designer?: string;
  actions: Actions;
}

/** Creates the tip and the ring, which are on top of everything else. Clicks pass through the ring. */
export function tipParts(): { tip: HTMLElement; ring: HTMLElement } {
  const tip = h('aside#obTip.ob-bubble', { hidden: true, tabindex: -1, 'aria-label': 'First-print guide' });
  const ring = h('div#obSpot', { hidden: true, 'aria-hidden': 'true' });
  document.body.append(ring, tip);
  return { tip, ring };
}

const DO_IT: Partial<Record<Step, string>> = {
  library: 'Open it for me',
  design: 'Use the Name keychain',
  print: 'Do it for me',
};

export function showTip(shown: Shown): Drawn[] {
  const { run, seen, now, engine, actions, hasKey } = shown;
  const { step } = run;
  const done = step === 'done';
  const at = STEPS.findIndex((other) => other === step);
  const count = at < 0 ? STEPS.length : at + 1;
  const ready = engineLine(engine);
  return [
    el(
      'header.ob-head',
      el(
        'span.ob-bars',
        { 'aria-hidden': 'true' },
        STEPS.map((name, i) => el('i', { key: name, class: i < count ? 'on' : '' })),
      ),
      el('span#obCount', done ? 'Done' : `Step ${count} of 5`),
      !done &&
        el(
          'button#obSkip.link',
          { type: 'button', title: 'End the guide (Esc)', onclick: actions.skip },
          'Skip guide',
        ),
    ),
    el('h2#obTitle', titleOf(run)),
    el('p#obText', { 'aria-live': 'polite' }, textOf(run, seen, now, engine), !done && ready && ` ${ready}`),
    step === 'printer' && printerList(shown),
    done && endPage(shown),
    el(
      'div.ob-acts.row',
      done && !hasKey && press('Get a free AI key', actions.key),
      done && press('Finish', actions.finish, 'primary'),
      (step === 'printer' || step === 'change' || step === 'saved') &&
        press('Next', actions.next, 'primary', { key: step }),
      // While the Workshop is busy, the button is only made invisible, so that the tip keeps its height.
      DO_IT[step] &&
        press(DO_IT[step], actions.doIt, seen.busy ? 'primary ob-wait' : 'primary', { key: step }),
    ),
  ];
}

function printerList({ run, known, actions }: Shown): Drawn {
  return [
    el(
      'label.field',
      el('span', 'My printer'),
      el(
        'select#obPrinter.input',
        {
          value: run.printer,
          onchange: ({ target }: Event) => actions.pick((target as HTMLSelectElement).value),
        },
        el('option', { value: '', disabled: true }, 'Pick your printer'),
        known?.printers.map(({ id }) =>
          el('option', { key: id, value: id }, printerModel(id, run.plate).name),
        ),
        el('option', { value: 'none' }, "I don't have one yet / not sure"),
      ),
    ),
    run.printer === OTHER && plateFields(run.plate, actions.measure),
    el(
      'p.hint',
      "It's saved for ",
      el('b', 'Print'),
      ', ',
      el('b', 'Fit my printer'),
      ' and ',
      el('b', 'Ask print help'),
      '. Change it any time there.',
    ),
  ];
}

function endPage({ run, seen, known, hasKey, designer, actions }: Shown): Drawn {
  const needsKey = el('small', "Needs an AI key (Google Gemini's is free).");
  return [
    el('p', el('b', 'Print it:'), run.opened ? inSlicer(run.opened) : getSlicer(run, known)),
    seen.editing &&
      el(
        'p',
        el('b', 'Keep it:'),
        ' click ',
        el('b', 'Save as new version'),
        ' (bottom right) to put it in ',
        el('b', 'My models'),
        '.',
      ),
    el('h3', 'What to try next'),
    el(
      'div.ob-cards',
      card(
        'assets/doduz.png',
        'Doduz, the robot helper',
        'Tell it what to change in plain words: "make it 20% bigger", "add a magnet hole".',
        hasKey ? press('Meet Doduz', actions.helper) : needsKey,
      ),
      card(
        null,
        '3D Studio',
        'Ready-made makers: logos, signs, lithophanes, name plates and more.',
        press('Open 3D Studio', actions.studio),
      ),
      card(
        'assets/agents/04.png',
        'Your agents',
        designer
          ? 'Describe a model in a few words and your 3D designer builds it, or give any agent a task.'
          : 'Give any agent a task: a reply to a customer, a week of posts, a price.',
        !hasKey
          ? needsKey
          : designer
            ? press('Ask my 3D designer', actions.agents, '', { title: `${designer} builds it` })
            : press('Give a task', actions.agents),
      ),
    ),
  ];
}

function card(picture: string | null, name: string, about: string, way: Drawn): Drawn {
  return el(
    'section.card',
    picture ? el('img', { src: picture, alt: '' }) : el('i.ob-star', { 'aria-hidden': 'true' }),
    el('b', name),
    el('p', about),
    way,
  );
}

const inSlicer = (slicer: string): Drawn => [
  ` in ${slicer}, pick your printer and filament, click `,
  el('b', 'Slice'),
  ', then ',
  el('b', 'Print'),
  " (or save it to the printer's USB stick or SD card).",
];

function getSlicer({ printer, kept }: GuideRun, known: Known | null): Drawn {
  const model = known?.printers.find(({ id }) => id === printer);
  const slicer = slicerFor(printer);
  return [
    ' install ',
    model && slicer
      ? [el('b', slicer), `, the free slicer made for your ${shortName(model.name)}`]
      : ['a free slicer like ', el('b', 'OrcaSlicer'), ' or ', el('b', 'UltiMaker Cura')],
    '. Then click ',
    el('b', 'Open in my slicer'),
    ' again: your design opens in it, ready to slice and print.',
    kept && [' Your print file is also in ', el('b', 'Documents > Pelmora > Print files'), '.'],
  ];
}
