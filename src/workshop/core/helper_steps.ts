import type { Edit, Vec } from '../../editor/core/contract.js';
import type { PlanStep } from '../../helper/core/plan_rules.js';
import { boxAround, withWornParts, partsThatCount, type Part } from './parts.js';
import { scaleFactor, middleOf, sizeOf, type Box } from './geometry.js';
import type { Plane } from './section.js';

/** What a step of the robot helper's plan does to the model as it is now. */
export type Action =
  | { do: 'edit'; text: string; ops: Edit[] }
  /** Adds a hole block and cuts it out right away. */
  | { do: 'block'; text: string; block: Edit<'block'> }
  /** Resizes, turns and moves these parts together, in this order. */
  | {
      do: 'place';
      ids: string[];
      about: Vec;
      size?: Vec;
      turn?: { axis: 'x' | 'y' | 'z'; degrees: number };
      move?: Vec;
    }
  /** The owner has to click the model first. `next` then says what to do there. */
  | { do: 'click'; next: (at: Vec, normal: Vec, id: string) => Action }
  | { do: 'say'; text: string }
  | { do: 'fail'; text: string };

interface Spot {
  id: string;
  at: Vec;
}

const AXES = ['x', 'y', 'z'] as const;
const axisOf = (axis: 'X' | 'Y' | 'Z') => 'XYZ'.indexOf(axis) as 0 | 1 | 2;
const along = (i: number, by = 1): Vec => [0, 1, 2].map((k) => (k === i ? by : 0)) as unknown as Vec;
const DIMS = ['width', 'depth', 'height'];
const SIDES = {
  left: { i: 0, out: -1 },
  right: { i: 0, out: 1 },
  front: { i: 1, out: -1 },
  back: { i: 1, out: 1 },
  bottom: { i: 2, out: -1 },
  top: { i: 2, out: 1 },
} as const;

export function actionFor(step: PlanStep, all: readonly Part[], chosen: readonly string[]): Action {
  if (step.op === 'supports')
    return {
      do: 'edit',
      text: step.on ? 'Building supports…' : 'Taking the supports away…',
      ops: [{ op: 'supports', on: step.on }],
    };
  if (step.op === 'cut' && step.how === 'body')
    return {
      do: 'edit',
      text: 'Cutting…',
      ops: [{ op: 'cut', ids: [step.body], target: step.target, join: step.conn }],
    };
  const { part } = step as Extract<PlanStep, { part: string }>;
  const parts =
    part === 'all' ? partsThatCount(all) : withWornParts(all, part === 'selected' ? chosen : [part]);
  const box = boxAround(parts);
  if (!box)
    return {
      do: 'fail',
      text: part === 'selected' ? 'Select a part first.' : "That part isn't there anymore.",
    };
  // Holes that aren't cut out yet move with the whole model.
  const holes = part === 'all' ? all.filter(({ record }) => record.kind === 'hole') : [];
  const ids = [...parts, ...holes].map(({ id }) => id);
  const size = sizeOf(box);
  const middle = middleOf(box);
  const foot: Vec = [middle[0], middle[1], box.low[2]];
  const move = (by: Vec): Action => ({ do: 'place', ids, about: middle, move: by });

  switch (step.op) {
    case 'cut': {
      const cut = (plane: Plane): Action => ({
        do: 'edit',
        text: 'Cutting…',
        ops: [{ op: 'cut', ids, ...plane, join: step.conn }],
      });
      if (step.how === 'click')
        return { do: 'click', next: (at) => cut({ at, normal: along(axisOf(step.axis)) }) };
      if (step.how === 'half') {
        const i = step.axis === 'auto' ? size.indexOf(Math.max(...size)) : axisOf(step.axis);
        return cut({ at: middle, normal: along(i) });
      }
      const { i, out } = SIDES[step.from];
      const at = middle.map((v, k) =>
        k === i ? (out > 0 ? box.high[i] - step.dist : box.low[i] + step.dist) : v,
      ) as unknown as Vec;
      return cut({ at, normal: along(i) });
    }
    case 'hole': {
      const { kind, where } = step;
      const more = kind === 'magnet' ? { magnet: step.magnet } : { dia: step.dia, depth: step.depth };
      const put = (at: Vec, normal: Vec, id: string): Action => ({
        do: 'edit',
        text: `Making the ${kind}…`,
        ops: [{ op: 'joint', id, kind, at, normal, ...more }],
      });
      if (where === 'click') return { do: 'click', next: put };
      const { i, out } = SIDES[where];
      const spot = spotOn(parts, box, i, out);
      return put(spot.at, along(i, out), spot.id);
    }
    case 'hole_block': {
      const dig = (at: Vec, down: boolean): Action => {
        const depth = step.depth ?? size[2];
        const blockHeight = depth + (step.depth === null ? 2 : 1);
        // The block sticks out by 1 mm. Otherwise a thin skin could remain over the hole.
        const z = step.depth === null ? box.low[2] - 1 : down ? at[2] - depth : at[2] - 1;
        return {
          do: 'block',
          text: 'Making the hole…',
          block: {
            op: 'block',
            shape: step.shape === 'round' ? 'cylinder' : 'box',
            size: [step.size, step.size, blockHeight],
            at: [at[0], at[1], z],
            hole: true,
          },
        };
      };
      if (step.where === 'click') return { do: 'click', next: (at, normal) => dig(at, normal[2] >= 0) };
      const down = step.where === 'top';
      return dig(spotOn(parts, box, 2, down ? 1 : -1).at, down);
    }
    case 'scale': {
      let factor = 'percent' in step ? step.percent / 100 : 0;
      if ('dim' in step) {
        const now = { width: size[0], depth: size[1], height: size[2], longest: Math.max(...size) }[step.dim];
        factor = scaleFactor(now, step.size);
      }
      if ('dim' in step && step.only) {
        const i = step.dim === 'longest' ? size.indexOf(Math.max(...size)) : DIMS.indexOf(step.dim);
        return {
          do: 'place',
          ids,
          about: foot,
          size: size.map((_, k) => (k === i ? factor : 1)) as unknown as Vec,
        };
      }
      return { do: 'place', ids, about: foot, size: [factor, factor, factor] };
    }
    case 'set':
      return {
        do: 'edit',
        text: 'Updating it…',
        ops: [
          parts[0].record.design
            ? { op: 'part_update', id: part, params: step.values }
            : { op: 'cad_rebuild', id: part, values: step.values },
        ],
      };
    case 'move':
      return move([step.dx, step.dy, step.dz]);
    case 'rotate':
      return { do: 'place', ids, about: middle, turn: { axis: AXES[axisOf(step.axis)], degrees: step.deg } };
    case 'mirror':
      return { do: 'edit', text: 'Mirroring…', ops: [{ op: 'mirror', ids, axis: AXES[axisOf(step.axis)] }] };
    case 'drop':
      return move([0, 0, -box.low[2]]);
    case 'center':
      return move([-middle[0], -middle[1], 0]);
    case 'simplify':
      return {
        do: 'edit',
        text: 'Simplifying…',
        ops: [{ op: 'simplify', ids: parts.map(({ id }) => id), keep: step.percent / 100 }],
      };
    case 'measure': {
      const [width, depth, height] = size.map((mm) => +mm.toFixed(1));
      return { do: 'say', text: `It is ${width} mm wide, ${depth} mm deep and ${height} mm tall.` };
    }
  }
}

/** The point in the middle of one side of these parts, on their outermost surface there. */
function spotOn(parts: readonly Part[], box: Box, i: number, out: 1 | -1): Spot {
  const [a, b] = [0, 1, 2].filter((k) => k !== i);
  const middle = middleOf(box);
  let best: Spot | null = null;
  let next: Spot = { id: parts[0].id, at: middle };
  let near = Infinity;
  for (const { id, matrix: m, surface } of parts) {
    const { places, tris } = surface;
    const point = (n: number) =>
      [0, 1, 2].map(
        (r) =>
          m[4 * r] * places[3 * n] +
          m[4 * r + 1] * places[3 * n + 1] +
          m[4 * r + 2] * places[3 * n + 2] +
          m[4 * r + 3],
      );
    for (let t = 0; t < tris.length; t += 3) {
      const [p, q, r] = [point(tris[t]), point(tris[t + 1]), point(tris[t + 2])];
      const area = (q[a] - p[a]) * (r[b] - p[b]) - (r[a] - p[a]) * (q[b] - p[b]);
      if (Math.abs(area) < 1e-9) continue;
      const u = ((middle[a] - p[a]) * (r[b] - p[b]) - (r[a] - p[a]) * (middle[b] - p[b])) / area;
      const v = ((q[a] - p[a]) * (middle[b] - p[b]) - (middle[a] - p[a]) * (q[b] - p[b])) / area;
      if (u >= 0 && v >= 0 && u + v <= 1) {
        const at = middle.slice() as [number, number, number];
        at[i] = p[i] + u * (q[i] - p[i]) + v * (r[i] - p[i]);
        if (!best || (at[i] - best.at[i]) * out > 0) best = { id, at };
      }
      if (best) continue;
      // A ring has no surface in its middle, so the nearest point of that side is used.
      const at = [0, 1, 2].map((k) => (p[k] + q[k] + r[k]) / 3) as unknown as Vec;
      const distance =
        Math.hypot(at[a] - middle[a], at[b] - middle[b]) +
        2 * (out > 0 ? box.high[i] - at[i] : at[i] - box.low[i]);
      if (distance < near) [next, near] = [{ id, at }, distance];
    }
  }
  return best ?? next;
}

const CONN = { pegs: ', joined with pegs', magnets: ', with magnet holes', flat: '' };
const CLICKED = ' where you click';

/** What a step does, for the owner to read before it runs. */
export function wordsFor(step: PlanStep, nameOf: (id: string) => string): string {
  const what =
    'part' in step
      ? ({ all: 'the model', selected: 'the selected part' }[step.part] ?? nameOf(step.part))
      : '';
  const mm = (v: number) => `${+v.toFixed(1)} mm`;
  switch (step.op) {
    case 'cut':
      if (step.how === 'body') {
        const [limb, joint] = step.target.split('@');
        const [name, side] = limb.split('_');
        const which = { l: 'left ', r: 'right ' }[side] ?? '';
        return `Cut the ${which}${name} off at the ${joint}${CONN[step.conn]}`;
      }
      if (step.how === 'click') return `Cut ${what}${CLICKED}${CONN[step.conn]}`;
      return step.how === 'half'
        ? `Cut ${what} in half${CONN[step.conn]}`
        : `Cut ${what} ${mm(step.dist)} from the ${step.from}${CONN[step.conn]}`;
    case 'hole': {
      const where = step.where === 'click' ? CLICKED : ` on the ${step.where}`;
      if (step.kind === 'magnet')
        return `Add a pocket for a ${step.magnet.replace('x', ' × ')} mm magnet${where} of ${what}`.replace(
          `${CLICKED} of ${what}`,
          CLICKED,
        );
      return `Add a ${step.kind}, ${mm(step.dia)} wide and ${mm(step.depth)} ${step.kind === 'peg' ? 'long' : 'deep'},${where}`;
    }
    case 'hole_block': {
      const deep = step.depth === null ? 'right through' : `${mm(step.depth)} deep`;
      const where = step.where === 'click' ? CLICKED : ` from the ${step.where}`;
      return `Make a ${step.shape} hole, ${mm(step.size)} wide, ${deep},${where}`;
    }
    case 'scale': {
      if ('percent' in step) return `Make ${what} ${step.percent} % of its size`;
      const word = { height: 'tall', width: 'wide', depth: 'deep', longest: 'on its longest side' }[step.dim];
      return `Make ${what} ${mm(step.size)} ${word}${step.only ? ', and leave the other sides' : ''}`;
    }
    case 'set':
      return `Change ${what}. ${step.text}`;
    case 'move': {
      const ways = [
        [step.dx, 'right', 'left'],
        [step.dy, 'back', 'forward'],
        [step.dz, 'up', 'down'],
      ] as const;
      const moves = ways
        .filter(([by]) => by !== 0)
        .map(([by, to, fro]) => `${mm(Math.abs(by))} ${by > 0 ? to : fro}`);
      return `Move ${what} ${moves.join(', ')}`;
    }
    case 'rotate':
      return `Turn ${what} by ${step.deg}°`;
    case 'mirror':
      return `Mirror ${what} ${{ X: 'left to right', Y: 'front to back', Z: 'top to bottom' }[step.axis]}`;
    case 'drop':
      return `Put ${what} down on the plate`;
    case 'center':
      return `Put ${what} in the middle of the plate`;
    case 'measure':
      return `Measure ${what}`;
    case 'simplify':
      return `Simplify ${what}, keeping ${step.percent} % of its surface`;
    case 'supports':
      return step.on ? 'Add resin supports' : 'Take the supports away';
  }
}
