import { isRecord, type Fields } from '../../base/core/result.js';
import type { PlanStep } from './plan_step.js';
import { checkSettings, type Setting } from './settings.js';
import { CAN, CONN, DIMS, has, MAGNETS, SIDES } from './tables.js';
import { axisOf, bodyTarget, numIn, oneOf, PlanError, question, str, toMM, unitOf } from './values.js';

/** The parts and figures that the AI was told about. */
interface Known {
  ids: readonly string[];
  bodies: readonly string[];
  /** The settings of each part, by its id. */
  settings: Readonly<Record<string, readonly Setting[]>>;
}

const missing = (value: unknown): boolean => value == null || value === '';

export function checkStep(raw: unknown, known: Known): PlanStep {
  if (!isRecord(raw)) throw new PlanError("That plan didn't make sense.");
  const partOf = (): string => {
    const part = missing(raw.part) ? 'all' : raw.part;
    const fits = typeof part === 'string' && part.length <= 40;
    if (!fits || !(part === 'all' || part === 'selected' || known.ids.includes(part)))
      throw new PlanError("I don't know that part.");
    return part;
  };

  const op = str(raw.op);
  switch (op) {
    case 'cut':
      return checkCut(raw, known, partOf);
    case 'hole':
      return checkHole(raw, partOf);
    case 'hole_block': {
      const shape = oneOf(raw.shape, ['round', 'square'], 'hole shape', 'round');
      const where = oneOf(raw.where, ['top', 'bottom', 'click'], 'spot', 'top');
      const part = partOf();
      const size = toMM(raw.size, 1, 100, 'hole size');
      const through = raw.depth == null || str(raw.depth) === 'through';
      return { op, shape, where, part, size, depth: through ? null : toMM(raw.depth, 1, 300, 'hole depth') };
    }
    case 'scale': {
      const part = partOf();
      if (raw.percent != null) {
        const percent = numIn(raw.percent, 1, 1000, 'size in percent');
        if (percent === 100) throw new PlanError("That's the size it is now.");
        return { op, part, percent };
      }
      if (raw.size == null) throw question('size');
      const dim = oneOf(raw.dim, DIMS, 'direction', 'longest');
      return {
        op,
        part,
        dim,
        size: toMM(raw.size, 1, 2000, 'size'),
        ...(raw.only === true && { only: true }),
      };
    }
    case 'set': {
      const named = partOf();
      const able = Object.keys(known.settings);
      // If only one part has settings, the AI must mean that one.
      const part = able.includes(named)
        ? named
        : able.length === 1 && !known.ids.includes(named)
          ? able[0]!
          : '';
      if (!part) throw new PlanError("That part doesn't have such a setting.");
      return { op, part, ...checkSettings(raw.settings, known.settings[part]!) };
    }
    case 'move': {
      const by = isRecord(raw.by) ? raw.by : {};
      unitOf(by.unit);
      const along = (value: unknown) =>
        value == null ? 0 : toMM({ value, unit: by.unit }, -2000, 2000, 'move');
      const [dx, dy, dz] = [along(by.x), along(by.y), along(by.z)];
      if (!dx && !dy && !dz) throw new PlanError('How far should it move?');
      return { op, part: partOf(), dx, dy, dz };
    }
    case 'rotate': {
      const deg = numIn(raw.degrees, -360, 360, 'angle');
      if (!deg) throw new PlanError('How far should it turn?');
      return { op, part: partOf(), axis: axisOf(raw.axis, 'Z'), deg };
    }
    case 'mirror':
      return { op, part: partOf(), axis: axisOf(raw.axis, 'X') };
    case 'drop':
    case 'center':
    case 'measure':
      return { op, part: partOf() };
    case 'simplify':
      return {
        op,
        part: partOf(),
        percent: raw.percent == null ? 50 : numIn(raw.percent, 2, 99, 'percent to keep'),
      };
    case 'supports':
      if (typeof raw.on !== 'boolean') throw new PlanError('Supports on or off?');
      return { op, on: raw.on };
    default:
      throw new PlanError("I can't do that yet.", { kind: 'cant', tip: CAN });
  }
}

function checkCut(raw: Fields, known: Known, partOf: () => string): PlanStep {
  const how = oneOf(raw.how, ['half', 'at', 'body', 'click'], 'kind of cut', 'half');
  const join = str(raw.conn) || 'none';
  if (!has(CONN, join)) throw new PlanError('Pick pegs, magnets or a flat cut.');
  const conn = CONN[join];
  const op = 'cut';
  if (how === 'body') {
    const body =
      typeof raw.body === 'string' ? raw.body : known.bodies.length === 1 ? known.bodies[0] : undefined;
    if (body === undefined || !known.bodies.includes(body))
      throw new PlanError(
        'I can only find arms, legs and heads on the starter bodies. Click on the model where you want the cut.',
        { kind: 'click', fallback: { op, how: 'click', axis: 'Z', part: 'all', conn } },
      );
    return { op, how, body, target: bodyTarget(raw.limb, raw.side, raw.joint), conn };
  }
  const part = partOf();
  if (how === 'half')
    return { op, how, part, conn, axis: missing(raw.axis) ? 'auto' : axisOf(raw.axis, 'Z') };
  if (how === 'click') return { op, how, part, conn, axis: axisOf(raw.axis, 'Z') };
  const from = oneOf(raw.from, SIDES, 'side', 'bottom');
  return { op, how, part, conn, from, dist: toMM(raw.at, 0.5, 5000, 'cut position') };
}

function checkHole(raw: Fields, partOf: () => string): PlanStep {
  const kind = oneOf(raw.kind, ['magnet', 'peg', 'hole'], 'kind of hole', 'magnet');
  const where = oneOf(raw.where, [...SIDES, 'click'], 'spot', 'bottom');
  const part = partOf();
  const op = 'hole';
  if (kind === 'magnet') {
    const magnet = str(raw.magnet).replace(/\s|mm/g, '').replace('×', 'x') || '6x2';
    if (!(MAGNETS as readonly string[]).includes(magnet))
      throw new PlanError('I have magnet pockets for 6 × 2, 8 × 3, 10 × 2 and 10 × 3 mm disc magnets.');
    return { op, kind, where, part, magnet: magnet as '6x2' };
  }
  const dia = raw.diameter == null ? 5 : toMM(raw.diameter, 2, 30, 'peg width');
  const depth = raw.depth == null ? 6 : toMM(raw.depth, 1, 60, kind === 'peg' ? 'peg length' : 'hole depth');
  return { op, kind, where, part, dia, depth };
}
