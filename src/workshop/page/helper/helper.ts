import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { fieldInUse } from '../../../base/page/typed.js';
import { uid } from '../../../base/core/uid.js';
import type { HelperCalls, HelperModel } from '../../../helper/core/channels.js';
import { validate, type HelperPlan, type PlanStep, type RawPlan } from '../../../helper/core/plan_rules.js';
import { PLACES } from '../../core/places.js';
import { wordsFor } from '../../core/helper_steps.js';
import { wholeOf } from '../../core/parts.js';
import { sizeOf, together } from '../../core/place.js';
import type { Editing } from '../editing.js';
import { redraw, redrawNow, workshop } from '../state.js';
import { stock } from '../library/stock.js';
import { closedOf, settingsOf } from './settings.js';
import { carryOut } from './work.js';

/** The robot in the corner of the view: the owner says what to change, reads the plan, and lets it run. */

const back = calls<HelperCalls>('helper');
const EXAMPLES = ['Cut it in half with pegs', 'Make it 10 cm tall', 'Add a magnet on the bottom'];
const CUTS = [
  ...['l', 'r'].flatMap((side) => [
    `arm_${side}@shoulder`,
    `arm_${side}@elbow`,
    `hand_${side}@wrist`,
    `leg_${side}@hip`,
    `leg_${side}@knee`,
    `foot_${side}@ankle`,
  ]),
  'head@neck',
];

/** What the helper did: so many steps, which end here. After the owner's own next one they are no longer the last. */
interface Undo {
  steps: number;
  end: Editing['now'];
}
type State =
  | { at: 'asking' }
  | { at: 'thinking'; jobId: string }
  | { at: 'plan'; raw: RawPlan; steps: PlanStep[] }
  | { at: 'working'; click: boolean }
  | { at: 'told'; text: string; tip?: string; more?: Drawn; undo?: Undo; needKey?: boolean };

let open = false;
let wish = '';
let state: State = { at: 'asking' };
let asked: { provider: string; model: string } | null = null;
/** The model that was shown last. */
let last: string | undefined;

function go(next: State): void {
  state = next;
  redraw();
}

function describe(): HelperModel {
  const { parts, chosen } = workshop.editing!;
  const box = together(wholeOf(parts).map(({ record }) => record));
  return {
    units: 'mm',
    size: box ? sizeOf(box) : [0, 0, 0],
    parts: parts.map((part) => ({
      id: part.id,
      name: part.record.name,
      size: sizeOf(part.record),
      at: part.record.low,
      settings: settingsOf(part),
      closed: closedOf(part),
      kind:
        part.record.kind === 'figure'
          ? 'body'
          : part.record.kind === 'hole'
            ? 'hole'
            : part.record.piece
              ? 'piece'
              : undefined,
    })),
    selected: chosen,
    bodies: parts
      .filter(({ record }) => record.kind === 'figure')
      .map(({ id, record }) => ({ id, name: record.name, found: CUTS })),
  };
}

/** The open model when what is being made of it is there; nothing when it was closed meanwhile. */
async function settled(): Promise<Editing | null> {
  const { editing } = workshop;
  return (await editing?.idle()) ? editing : null;
}

const thinks = (jobId: string) => state.at === 'thinking' && state.jobId === jobId;

async function ask(text: string): Promise<void> {
  wish = text.trim();
  if (!wish || state.at === 'thinking' || state.at === 'working') return;
  const jobId = uid(12);
  go({ at: 'thinking', jobId });
  const editing = await settled();
  if (!thinks(jobId)) return;
  if (!editing) return go({ at: 'asking' });
  if (!editing.parts.length)
    return go({ at: 'told', text: 'There is nothing to change yet. Add a shape or a design first.' });
  const context = describe();
  asked = await PLM_AI.pick();
  if (!thinks(jobId)) return;
  if (!asked)
    return go({
      at: 'told',
      text: 'I need an AI key to understand you. Add one in Settings.',
      needKey: true,
    });
  const { provider, model } = asked;
  const limit = PLM_AI.limit(provider);
  if (limit) return go({ at: 'told', text: limit, needKey: true });
  const office = { provider, model, rates: PLM_AI.rates(provider), left: PLM_AI.left() };
  const asks = () =>
    attempt(
      back.plan({ text: wish, ...office, context, jobId }),
      "The helper couldn't do that right now. Try again.",
    );
  const done = workshop.office.atWork({
    id: jobId,
    by: 'Robot helper',
    state: 'Thinking',
    task: () => text.trim(),
    stop: () => void back.stop(jobId),
  });
  const answer = await PLM_AI.pays(asks, provider, 'helper').finally(done);
  if (!thinks(jobId)) return;
  // The plan is for a model that was closed meanwhile.
  if (workshop.editing !== editing) return go({ at: 'asking' });
  if (!answer.ok)
    return answer.stopped
      ? go({ at: 'asking' })
      : go({ at: 'told', text: answer.error ?? '', needKey: answer.needKey || answer.budget });
  const { plan, raw } = answer;
  if (!plan.ok || !raw) return refuse(plan);
  state = { at: 'plan', raw, steps: plan.steps };
  redrawNow();
  if (!fieldInUse()) document.getElementById('hpGo')?.focus({ preventScroll: true });
}

function refuse(plan: HelperPlan): void {
  if (plan.ok) return;
  const { say, tip, ask: question, fallback } = plan;
  const again = (label: string, words = label) =>
    press(label, () => ask(`${wish}, ${words.toLowerCase()}`), 'small');
  const more: Record<string, () => Drawn> = {
    side: () => [again('The left one'), again('The right one')],
    size: () => [again('50 mm tall'), again('100 mm tall'), again('150 mm tall')],
    part: () =>
      workshop.editing!.parts.slice(0, 8).map(({ id, record }) =>
        press(
          record.name,
          () => {
            workshop.editing!.choose([id]);
            return ask(`${wish}, the selected part`);
          },
          'small',
        ),
      ),
  };
  go({
    at: 'told',
    text: say,
    tip,
    more: fallback ? press('Show where', () => run([fallback]), 'small') : question && more[question](),
  });
}

async function run(steps: readonly PlanStep[]): Promise<void> {
  const { editing } = workshop;
  if (!editing) return;
  const before = editing.unsaved;
  go({ at: 'working', click: false });
  const { ok, text } = await carryOut(steps, (click) => go({ at: 'working', click }));
  const made = editing.unsaved - before;
  // Who doesn't know it asks for all of it again, and has a model made twice as large a second time.
  const tip = !ok && made > 0 && steps.length > 1 ? 'The steps before it are done.' : undefined;
  go({
    at: 'told',
    text: text ?? (ok ? 'Done.' : `That didn't work. ${workshop.news?.text ?? ''}`),
    tip,
    undo: { steps: made, end: editing.now },
  });
}

/** The model may have changed since the plan was made. */
async function start(raw: RawPlan): Promise<void> {
  go({ at: 'working', click: false });
  const editing = await settled();
  if (!editing) return go({ at: 'asking' });
  const { parts } = editing;
  const bodies = parts.filter(({ record }) => record.kind === 'figure').map(({ id }) => id);
  const settings = Object.fromEntries(
    parts.map((part) => [part.id, settingsOf(part)] as const).filter(([, own]) => own.length),
  );
  const plan = validate(raw, { ids: parts.map(({ id }) => id), bodies, settings });
  return plan.ok ? run(plan.steps) : refuse(plan);
}

const nameOf = (id: string) =>
  workshop.editing?.parts.find((part) => part.id === id)?.record.name ?? 'that part';

function report(steps: readonly PlanStep[]): Drawn {
  if (!PLM_REPORT.on()) return null;
  const plan = { agent: 'Robot helper', ...asked, task: wish, at: Date.now() };
  const text = steps.map((step) => wordsFor(step, nameOf)).join('\n');
  return press('Report', () => PLM_REPORT.open({ ...plan, text }), 'small quiet', {
    title: 'Report a problem with this AI answer',
  });
}

function talk(): Drawn {
  switch (state.at) {
    case 'thinking': {
      const { jobId } = state;
      const stop = () => {
        void back.stop(jobId);
        go({ at: 'asking' });
      };
      return el(
        'div.row',
        el('p.grow.spinner', { role: 'status' }, 'Thinking about it…'),
        press('Stop', stop, 'small'),
      );
    }
    case 'working':
      return state.click
        ? el(
            'div.row',
            el('b.grow', { role: 'status' }, 'Click the model where you want it.'),
            press('Cancel', () => workshop.picking?.stop(), 'small'),
          )
        : el('p.spinner', { role: 'status' }, 'Working on it…');
    case 'plan': {
      const { raw, steps } = state;
      return [
        el('b', steps.length > 1 ? "Here's my plan:" : 'I would do this:'),
        el(
          'ol#hpPlan',
          steps.map((step, i) => el('li', { key: i }, `${wordsFor(step, nameOf)}.`)),
        ),
        el(
          'div.row',
          press('Do it', () => start(raw), 'small', { id: 'hpGo' }),
          press('No, thanks', () => go({ at: 'asking' }), 'small'),
          report(steps),
        ),
      ];
    }
    case 'told': {
      const { text, tip, more, undo, needKey } = state;
      const steps = undo && undo.end === workshop.editing?.now ? undo.steps : 0;
      return [
        el('p', { role: 'status' }, text, tip && ` ${tip}`),
        (more || steps > 0 || needKey) &&
          el(
            'div.row',
            more,
            steps > 0 &&
              press(
                'Undo it',
                () => {
                  for (let i = 0; i < steps; i++) workshop.editing!.undo();
                  go({ at: 'asking' });
                },
                'small',
              ),
            needKey && press('Open Settings', () => PLM_AI.settings(), 'small'),
          ),
        asking(),
      ];
    }
    default:
      return [
        el('p', 'Tell me what to change, and I show you a plan first.'),
        el(
          'div.row.examples',
          EXAMPLES.map((one) =>
            el('button.chip', { key: one, type: 'button', onclick: () => ask(one) }, one),
          ),
        ),
        asking(),
      ];
  }
}

function asking(): Drawn {
  return el(
    'form.row',
    {
      key: 'ask',
      onsubmit: (event) => {
        event.preventDefault();
        void ask(wish);
      },
    },
    el('input.input.grow#hpText', {
      value: wish,
      maxlength: 400,
      placeholder: 'Make it 2 inches tall',
      'aria-label': 'What should I change?',
      autocomplete: 'off',
      oninput: (event) => {
        wish = (event.target as HTMLInputElement).value;
      },
    }),
    press('Ask', () => {}, 'small', { type: 'submit' }),
  );
}

function toggle(): void {
  open = !open;
  if (!open) workshop.picking?.stop();
  // What came while it was closed is still to be read.
  if (!open && state.at === 'told') state = { at: 'asking' };
  // Its settings are told to the AI.
  stock();
  redrawNow();
  if (open) document.getElementById('hpText')?.focus({ preventScroll: true });
}

export function helper(): Drawn {
  const { uid: now } = workshop.item ?? {};
  // What was planned for one model isn't meant for the next.
  if (now !== last && (state.at === 'plan' || state.at === 'told')) state = { at: 'asking' };
  last = now;
  return el(
    'div#wsHelper',
    {
      key: 'helper',
      onkeydown: (event) => {
        if (event.key !== 'Escape' || !open) return;
        event.preventDefault();
        event.stopPropagation();
        toggle();
        document.getElementById(PLACES.helper)?.focus();
      },
    },
    open && el('section.card.stack.tight', { key: 'talk', 'aria-label': 'Robot helper' }, talk()),
    el(
      `button#${PLACES.helper}`,
      {
        key: 'button',
        type: 'button',
        title: 'Robot helper: say what to change',
        'aria-expanded': String(open),
        onclick: toggle,
      },
      el('img', { src: 'assets/doduz.png', alt: '' }),
      open ? 'Close' : 'Ask',
    ),
  );
}
