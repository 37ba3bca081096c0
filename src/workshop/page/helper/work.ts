import { Matrix4, Vector3 } from 'three';
import { calls } from '../../../base/page/bridge.js';
import type { HelperCalls } from '../../../helper/core/channels.js';
import type { PlanStep } from '../../../helper/core/plan_rules.js';
import { deedOf, type Deed } from '../../core/helper_steps.js';
import { changeInView, step } from '../actions.js';
import { redraw, say, workshop } from '../state.js';
import { about } from '../view/gizmo.js';
import { Ring } from '../view/ring.js';
import { stage } from '../view/view.js';

const back = calls<HelperCalls>('helper');

/** What came of a plan: undo steps made, and a sentence when there is something to say. */
interface Outcome {
  ok: boolean;
  text?: string;
}

const NOT_THERE = 'I can\'t find that on this figure. Say "cut it where I click" instead.';

/** Does the steps one after the other, each on what the one before has left. */
export async function carryOut(
  steps: readonly PlanStep[],
  waiting: (click: boolean) => void,
): Promise<Outcome> {
  const said: string[] = [];
  for (const one of steps) {
    const { editing } = workshop;
    if (!editing) return { ok: false, text: 'The editor was closed. Open it again.' };
    if (one.op === 'cut' && one.how === 'body') {
      await editing.settle();
      const found = await back.landmarks(editing.sid, editing.now.snap, [one.target]);
      if (!found.ok) return { ok: false, text: found.error };
      if (!found.bodies.some(({ id, found: cuts }) => id === one.body && cuts.includes(one.target)))
        return { ok: false, text: NOT_THERE };
    }
    let deed = deedOf(one, editing.parts, editing.chosen);
    if (deed.do === 'click') {
      waiting(true);
      const at = await clicked();
      waiting(false);
      if (!at) return { ok: false, text: 'Nothing more was changed.' };
      deed = deed.next(at.at.toArray(), at.normal.toArray(), at.id);
    }
    if (deed.do === 'say') said.push(deed.text);
    else if (deed.do === 'fail') return { ok: false, text: deed.text };
    else {
      say();
      if (!(await act(deed))) return { ok: false };
      // What the foot says of a step, such as a cut without its pegs, belongs to the answer.
      if (workshop.news) said.push(workshop.news.text);
    }
  }
  return { ok: true, text: said.join(' ') || undefined };
}

async function act(deed: Deed): Promise<boolean> {
  switch (deed.do) {
    case 'edit':
      return step(deed.text, ...deed.ops);
    case 'block':
      return (
        (await step(deed.text, deed.block)) &&
        (await step(deed.text, { op: 'hole_cut', ids: [...workshop.editing!.chosen] }))
      );
    case 'place': {
      const { ids, about: middle, size = [1, 1, 1], turn, move = [0, 0, 0] } = deed;
      const made = new Matrix4().makeScale(...size);
      if (turn) {
        const axis = new Vector3(
          ...(['x', 'y', 'z'].map((a) => +(a === turn.axis)) as [number, number, number]),
        );
        made.premultiply(new Matrix4().makeRotationAxis(axis, (turn.degrees * Math.PI) / 180));
      }
      const there = new Matrix4().makeTranslation(...move);
      changeInView(ids, there.multiply(about(new Vector3(...middle), made)));
      // What stands on these parts comes along, and the next step goes by where it is then.
      await workshop.editing!.idle();
      return true;
    }
    default:
      return false;
  }
}

let ring: Ring | null = null;

/** The owner's next click on the model; null when they would rather not. */
function clicked() {
  ring ??= new Ring(stage());
  return new Promise<ReturnType<ReturnType<typeof stage>['hit']>>((done) => {
    const end = (hit: Parameters<typeof done>[0]) => {
      workshop.picking = null;
      ring!.hide();
      stage().canvas.style.cursor = '';
      redraw();
      done(hit);
    };
    workshop.picking = {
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
