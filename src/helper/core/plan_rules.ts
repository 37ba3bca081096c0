import { objectIn } from '../../base/core/ai_json.js';
import { isRecord } from '../../base/core/result.js';
import type { PlanStep } from './plan_step.js';
import type { Setting } from './settings.js';
import { checkStep } from './steps.js';
import { CAN, has, MAX_STEPS, QUESTIONS, TOOLS, type Question } from './tables.js';
import { PlanError, str } from './values.js';

/**
 * Checks the plans of the robot helper. The back end checks a plan when the AI has sent it. The Workshop checks it
 * again when the owner carries it out, because the model may have changed by then.
 */
export { CAN, has, LIMBS, MAGNETS, MAX_STEPS, QUESTIONS, TOOLS, UNITS } from './tables.js';
export { bodyTarget, PlanError, toMM } from './values.js';
export type { PlanStep };
export { SYSTEM } from './instructions.js';

export type HelperPlan =
  | { ok: true; steps: PlanStep[] }
  | { ok: false; kind: PlanError['kind']; say: string; tip?: string; ask?: Question; fallback?: PlanStep };

/** The AI's plan as it came. Only `validate` reads it. */
export type RawPlan = { readonly [M in 'cant' | 'ask' | 'steps']?: unknown };

export function parseReply(answer: unknown): RawPlan | null {
  return objectIn((typeof answer === 'string' ? answer : '').slice(0, 20_000));
}

/**
 * Returns the checked plan, or why it can't be carried out, in Pelmora's own words. Never throws, whatever the AI has
 * sent.
 */
export function validate(
  raw: unknown,
  context:
    | { ids?: unknown; bodies?: unknown; settings?: Readonly<Record<string, readonly Setting[]>> }
    | null
    | undefined,
): HelperPlan {
  const texts = (list: unknown) =>
    Array.isArray(list) ? list.filter((id): id is string => typeof id === 'string') : [];
  try {
    const { settings = {} } = context ?? {};
    const known = { ids: texts(context?.ids).slice(0, 400), bodies: texts(context?.bodies), settings };
    return { ok: true, steps: checkPlan(raw).map((step) => checkStep(step, known)) };
  } catch (error) {
    if (!(error instanceof PlanError)) return { ok: false, kind: 'bad', say: "That plan didn't make sense." };
    const { kind, message: say, tip, ask, fallback } = error;
    return { ok: false, kind, say, ...(tip && { tip }), ...(ask && { ask }), ...(fallback && { fallback }) };
  }
}

function checkPlan(raw: unknown): unknown[] {
  if (!isRecord(raw)) throw new PlanError("That plan didn't make sense.");
  const { cant, ask, steps } = raw;
  if (cant != null && cant !== false) {
    const tool = isRecord(cant) ? str(cant.tool) : '';
    throw new PlanError("I can't do that yet.", {
      kind: 'cant',
      tip: (has(TOOLS, tool) && TOOLS[tool]) || CAN,
    });
  }
  const asked = str(ask);
  if (has(QUESTIONS, asked)) throw new PlanError(QUESTIONS[asked], { kind: 'ask', ask: asked });
  if (!Array.isArray(steps) || !steps.length)
    throw new PlanError(
      'I couldn\'t work out what to change. Try saying it another way, like "make it 2 inches tall".',
    );
  if (steps.length > MAX_STEPS)
    throw new PlanError(`That's a lot at once. Ask for up to ${MAX_STEPS} changes at a time.`);
  return steps;
}
