import { Matrix4, Vector3 } from 'three';
import { calls } from '../../../base/page/bridge.js';
import type { HelperCalls } from '../../../helper/core/channels.js';
import type { PlanStep } from '../../../helper/core/plan_rules.js';
import { actionFor, type Action } from '../../core/helper_steps.js';
import { changeInView, step } from '../actions.js';
import { redraw, say, workshop } from '../state.js';
import { aroundPoint } from '../view/gizmo.js';
import { Ring } from '../view/ring.js';
import { stage } from '../view/view.js';

const back = calls<HelperCalls>('helper');

/** The outcome of a plan, with a message if there is something to say. */
interface Outcome {
  ok: boolean;
  text?: string;
}

const NOT_THERE = 'I can\'t find that on this figure. Say "cut it where I click" instead.';

/** Carries out the steps one after the other. Each one starts from the result of the one before. */
export async function carryOut(
  steps: readonly PlanStep[],
  waiting: (click: boolean) => void,
): Promise<Outcome> {
  const messages: string[] = [];
  for (const planned of steps) {
    const { editing } = workshop;
    if (!editing) return { ok: false, text: 'The editor was closed. Open it again.' };
    if (planned.op === 'cut' && planned.how === 'body') {
      await editing.settle();
      const landmarks = await back.landmarks(editing.sid, editing.now.snap, [planned.target]);
      if (!landmarks.ok) return { ok: false, text: landmarks.error };
      if (
        !landmarks.bodies.some(({ id, found: cuts }) => id === planned.body && cuts.includes(planned.target))
      )
        return { ok: false, text: NOT_THERE };
    }
    let action = actionFor(planned, editing.parts, editing.chosen);
    if (action.do === 'click') {
      waiting(true);
      const at = await nextClick();
      waiting(false);
      if (!at) return { ok: false, text: 'Nothing more was changed.' };
      action = action.next(at.at.toArray(), at.normal.toArray(), at.id);
    }
    if (action.do === 'say') messages.push(action.text);
    else if (action.do === 'fail') return { ok: false, text: action.text };
    else {
      say();
      if (!(await carryOutAction(action))) return { ok: false };
      // The engine's notes on a step belong to the answer, for example that a cut got no pegs.
      if (workshop.news) messages.push(workshop.news.text);
    }
  }
  return { ok: true, text: messages.join(' ') || undefined };
}

async function carryOutAction(action: Action): Promise<boolean> {
  switch (action.do) {
    case 'edit':
      return step(action.text, ...action.ops);
    case 'block':
      return (
        (await step(action.text, action.block)) &&
        (await step(action.text, { op: 'hole_cut', ids: [...workshop.editing!.chosen] }))
      );
    case 'place': {
      const { ids, about: middle, size = [1, 1, 1], turn, move = [0, 0, 0] } = action;
      const change = new Matrix4().makeScale(...size);
      if (turn) {
        const axis = new Vector3(
          ...(['x', 'y', 'z'].map((a) => +(a === turn.axis)) as [number, number, number]),
        );
        change.premultiply(new Matrix4().makeRotationAxis(axis, (turn.degrees * Math.PI) / 180));
      }
      const shift = new Matrix4().makeTranslation(...move);
      changeInView(ids, shift.multiply(aroundPoint(new Vector3(...middle), change)));
      // Waits until the engine has moved what stands on these parts, because the next step needs its new position.
      await workshop.editing!.idle();
      return true;
    }
    default:
      return false;
  }
}

let ring: Ring | null = null;

/** Waits for the owner's next click on the model. Null if they cancel. */
function nextClick() {
  ring ??= new Ring(stage());
  return new Promise<ReturnType<ReturnType<typeof stage>['hit']>>((done) => {
    const end = (hit: Parameters<typeof done>[0]) => {
      workshop.awaitingClick = null;
      ring!.hide();
      stage().canvas.style.cursor = '';
      redraw();
      done(hit);
    };
    workshop.awaitingClick = {
      hover(point) {
        const hit = point && stage().hit(point.x, point.y, undefined, true);
        stage().canvas.style.cursor = hit ? 'crosshair' : '';
        if (hit) ring!.show(hit.at, hit.normal, 3, 'rgb(47 107 208 / 55%)');
        else ring!.hide();
      },
      click({ x, y }) {
        const hit = stage().hit(x, y, undefined, true);
        if (hit) end(hit);
      },
      stop: () => end(null),
    };
    redraw();
  });
}
