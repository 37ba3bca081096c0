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
import { partsThatCount } from '../../core/parts.js';
import { sizeOf, boundsOfAll } from '../../core/geometry.js';
import type { Editing } from '../editing.js';
import { redraw, redrawNow, workshop } from '../state.js';
import { stock } from '../library/stock.js';
import { ownerOnlySettings, settingsOf } from './settings.js';
import { carryOut } from './work.js';

/** The robot in the corner of the view. The owner says what to change, reads the plan, and has it carried out. */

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

/**
 * How many steps the helper has made, and the last one of them. If the owner has changed something since, "Undo it"
 * would undo that instead, so it isn't offered.
 */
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
let usedAi: { provider: string; model: string } | null = null;
/** Id of the model that was in view at the last redraw. */
let lastModel: string | undefined;

function setState(next: State): void {
  state = next;
  redraw();
}

function modelForAi(): HelperModel {
  const { parts, chosen } = workshop.editing!;
  const box = boundsOfAll(partsThatCount(parts).map(({ record }) => record));
  return {
    units: 'mm',
    size: box ? sizeOf(box) : [0, 0, 0],
    parts: parts.map((part) => ({
      id: part.id,
      name: part.record.name,
      size: sizeOf(part.record),
      at: part.record.low,
      settings: settingsOf(part),
      closed: ownerOnlySettings(part),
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

/** The open model, once the engine is idle. Null if it was closed meanwhile. */
async function idleEditing(): Promise<Editing | null> {
  const { editing } = workshop;
  return (await editing?.idle()) ? editing : null;
}

const isThinkingAbout = (jobId: string) => state.at === 'thinking' && state.jobId === jobId;

async function ask(text: string): Promise<void> {
  wish = text.trim();
  if (!wish || state.at === 'thinking' || state.at === 'working') return;
  const jobId = uid(12);
  setState({ at: 'thinking', jobId });
  const editing = await idleEditing();
  if (!isThinkingAbout(jobId)) return;
  if (!editing) return setState({ at: 'asking' });
  if (!editing.parts.length)
    return setState({ at: 'told', text: 'There is nothing to change yet. Add a shape or a design first.' });
  const context = modelForAi();
  usedAi = await PLM_AI.pick();
  if (!isThinkingAbout(jobId)) return;
  if (!usedAi)
    return setState({
      at: 'told',
      text: 'I need an AI key to understand you. Add one in Settings.',
      needKey: true,
    });
  const { provider, model } = usedAi;
  const limit = PLM_AI.limit(provider);
  if (limit) return setState({ at: 'told', text: limit, needKey: true });
  const office = { provider, model, rates: PLM_AI.rates(provider), left: PLM_AI.left() };
  const asks = () =>
    attempt(
      back.plan({ text: wish, ...office, context, jobId }),
      "The helper couldn't do that right now. Try again.",
    );
  const endWork = workshop.office.atWork({
    id: jobId,
    by: 'Robot helper',
    state: 'Thinking',
    task: () => text.trim(),
    stop: () => void back.stop(jobId),
  });
  const answer = await PLM_AI.pays(asks, provider, 'helper').finally(endWork);
  if (!isThinkingAbout(jobId)) return;
  // The plan is for a model that was closed meanwhile.
  if (workshop.editing !== editing) return setState({ at: 'asking' });
  if (!answer.ok)
    return answer.stopped
      ? setState({ at: 'asking' })
      : setState({ at: 'told', text: answer.error ?? '', needKey: answer.needKey || answer.budget });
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
  setState({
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
  setState({ at: 'working', click: false });
  const { ok, text } = await carryOut(steps, (click) => setState({ at: 'working', click }));
  const stepsMade = editing.unsaved - before;
  // Otherwise the owner might ask for everything again, and have a model doubled in size twice.
  const tip = !ok && stepsMade > 0 && steps.length > 1 ? 'The steps before it are done.' : undefined;
  setState({
    at: 'told',
    text: text ?? (ok ? 'Done.' : `That didn't work. ${workshop.news?.text ?? ''}`),
    tip,
    undo: { steps: stepsMade, end: editing.now },
  });
}

/** Checks the plan again before it is carried out, because the model may have changed since. */
async function start(raw: RawPlan): Promise<void> {
  setState({ at: 'working', click: false });
  const editing = await idleEditing();
  if (!editing) return setState({ at: 'asking' });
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
  const plan = { agent: 'Robot helper', ...usedAi, task: wish, at: Date.now() };
  const text = steps.map((step) => wordsFor(step, nameOf)).join('\n');
  return press('Report', () => PLM_REPORT.open({ ...plan, text }), 'small quiet', {
    title: 'Report a problem with this AI answer',
  });
}

function conversation(): Drawn {
  switch (state.at) {
    case 'thinking': {
      const { jobId } = state;
      const stop = () => {
        void back.stop(jobId);
        setState({ at: 'asking' });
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
            press('Cancel', () => workshop.awaitingClick?.stop(), 'small'),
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
          press('No, thanks', () => setState({ at: 'asking' }), 'small'),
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
                  setState({ at: 'asking' });
                },
                'small',
              ),
            needKey && press('Open Settings', () => PLM_AI.settings(), 'small'),
          ),
        questionForm(),
      ];
    }
    default:
      return [
        el('p', 'Tell me what to change, and I show you a plan first.'),
        el(
          'div.row.examples',
          EXAMPLES.map((example) =>
            el('button.chip', { key: example, type: 'button', onclick: () => ask(example) }, example),
          ),
        ),
        questionForm(),
      ];
  }
}

function questionForm(): Drawn {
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
  if (!open) workshop.awaitingClick?.stop();
  // Closing the helper dismisses its last answer. An answer that comes while it is closed stays until it is read.
  if (!open && state.at === 'told') state = { at: 'asking' };
  // Loads the Library, because the AI is told the settings of its designs.
  stock();
  redrawNow();
  if (open) document.getElementById('hpText')?.focus({ preventScroll: true });
}

export function helper(): Drawn {
  const { uid: now } = workshop.item ?? {};
  // A plan or an answer for one model doesn't apply to the next.
  if (now !== lastModel && (state.at === 'plan' || state.at === 'told')) state = { at: 'asking' };
  lastModel = now;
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
    open && el('section.card.stack.tight', { key: 'talk', 'aria-label': 'Robot helper' }, conversation()),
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
