import { describe, expect, test } from 'vitest';
import { CAN, parseReply, QUESTIONS, TOOLS, validate } from './plan_rules.js';

const context = { ids: ['p1', 'p2', 7], bodies: ['Fig1'] };
const one = (step: object, ctx: object = context) => validate({ steps: [step] }, ctx);

test('a plan is found among other text, and a broken one is null', () => {
  expect(parseReply('Sure!\n```json\n{"ask":"size"}\n```')).toEqual({ ask: 'size' });
  for (const answer of ['} no {', '{"a":', null, '']) expect(parseReply(answer)).toBeNull();
});

describe('clean steps', () => {
  test.each([
    [
      { op: 'scale', size: { value: 2, unit: 'inches' } },
      { op: 'scale', part: 'all', dim: 'longest', size: 50.8 },
    ],
    [
      { op: 'scale', percent: 150, part: 'p1', run: 'rm' },
      { op: 'scale', part: 'p1', percent: 150 },
    ],
    [
      { op: 'cut', conn: 'none' },
      { op: 'cut', how: 'half', part: 'all', conn: 'flat', axis: 'auto' },
    ],
    [
      { op: 'cut', how: 'at', at: 12, from: 'Top', conn: 'pegs' },
      { op: 'cut', how: 'at', part: 'all', conn: 'pegs', from: 'top', dist: 12 },
    ],
    [
      { op: 'cut', how: 'body', limb: 'arm', joint: 'wrist', side: 'left' },
      { op: 'cut', how: 'body', body: 'Fig1', target: 'hand_l@wrist', conn: 'flat' },
    ],
    [
      { op: 'hole', magnet: '10 × 3 mm' },
      { op: 'hole', kind: 'magnet', where: 'bottom', part: 'all', magnet: '10x3' },
    ],
    [
      { op: 'hole', kind: 'peg', where: 'click' },
      { op: 'hole', kind: 'peg', where: 'click', part: 'all', dia: 5, depth: 6 },
    ],
    [
      { op: 'hole_block', size: { value: 1, unit: 'cm' }, depth: 'through' },
      { op: 'hole_block', shape: 'round', where: 'top', part: 'all', size: 10, depth: null },
    ],
    [
      { op: 'move', by: { x: 10, unit: 'cm' } },
      { op: 'move', part: 'all', dx: 100, dy: 0, dz: 0 },
    ],
    [
      { op: 'rotate', degrees: -90 },
      { op: 'rotate', part: 'all', axis: 'Z', deg: -90 },
    ],
    [{ op: 'simplify' }, { op: 'simplify', part: 'all', percent: 50 }],
    [
      { op: 'supports', on: true },
      { op: 'supports', on: true },
    ],
  ])('%j', (raw, clean) => {
    expect(one(raw)).toEqual({ ok: true, steps: [clean] });
  });
});

describe('refused steps, each with its message', () => {
  test.each([
    [{ op: '__proto__' }, 'cant', "I can't do that yet."],
    [{ op: 'scale', size: { value: '2', unit: 'in' } }, 'bad', 'I need a number for the size.'],
    [
      { op: 'scale', size: { value: 2, unit: 'toString' } },
      'bad',
      'I only know millimeters, centimeters and inches.',
    ],
    [{ op: 'scale', size: 2500 }, 'bad', 'The size has to be between 1 mm and 2 m.'],
    [{ op: 'scale', percent: 100 }, 'bad', "That's the size it is now."],
    [{ op: 'scale' }, 'ask', QUESTIONS.size],
    [{ op: 'cut', how: 'at', at: 0.4 }, 'bad', 'The cut position has to be between 0.5 mm and 5 m.'],
    [{ op: 'cut', conn: 'glue' }, 'bad', 'Pick pegs, magnets or a flat cut.'],
    [{ op: 'cut', how: 'body', limb: 'arm' }, 'ask', QUESTIONS.side],
    [
      { op: 'cut', how: 'body', limb: 'hand', joint: 'elbow' },
      'bad',
      "I can't cut the hand there. I can cut it at the wrist.",
    ],
    [
      { op: 'hole', magnet: '12x3' },
      'bad',
      'I have magnet pockets for 6 × 2, 8 × 3, 10 × 2 and 10 × 3 mm disc magnets.',
    ],
    [{ op: 'drop', part: 'P1' }, 'bad', "I don't know that part."],
    [{ op: 'drop', part: 'SELECTED' }, 'bad', "I don't know that part."],
    [{ op: 'move', by: {} }, 'bad', 'How far should it move?'],
    [{ op: 'move', by: { x: 3, unit: 'feet' } }, 'bad', 'I only know millimeters, centimeters and inches.'],
    [{ op: 'move', by: { x: 3000 } }, 'bad', 'The move has to be between -2000 mm and 2 m.'],
    [{ op: 'rotate', degrees: 0 }, 'bad', 'How far should it turn?'],
    [{ op: 'rotate', degrees: 400 }, 'bad', 'The angle has to be between -360 and 360.'],
    [{ op: 'supports', on: 'yes' }, 'bad', 'Supports on or off?'],
  ])('%j', (raw, kind, say) => {
    expect(one(raw)).toMatchObject({ ok: false, kind, say });
  });

  test('for an unknown figure, the owner is offered to click, with the same kind of joint', () => {
    const step = { op: 'cut', how: 'body', limb: 'head', conn: 'magnets' };
    expect(one(step, { bodies: ['a', 'b'] })).toMatchObject({
      kind: 'click',
      fallback: { op: 'cut', how: 'click', axis: 'Z', part: 'all', conn: 'magnets' },
    });
  });

  test.each([
    [{ cant: { tool: 'Paint' }, steps: [{ op: 'drop' }] }, 'cant', { tip: TOOLS.paint }],
    [{ cant: { tool: 'none' } }, 'cant', { tip: CAN }],
    [{ ask: 'Size' }, 'ask', { ask: 'size' }],
    [{ ask: 'colour' }, 'bad', { say: expect.stringContaining('make it 2 inches tall') }],
    [
      { steps: Array(5).fill({ op: 'drop' }) },
      'bad',
      { say: "That's a lot at once. Ask for up to 4 changes at a time." },
    ],
    [{ steps: [{ op: 'drop' }, { op: 'fly' }] }, 'cant', { tip: CAN }],
    [[], 'bad', { say: "That plan didn't make sense." }],
    [{ steps: [null] }, 'bad', { say: "That plan didn't make sense." }],
  ])('plan %j', (raw, kind, more) => {
    expect(validate(raw, context)).toMatchObject({ ok: false, kind, ...more });
  });

  test('a plan with "cant": false is accepted', () => {
    expect(validate({ cant: false, steps: [{ op: 'drop' }] }, null)).toMatchObject({ ok: true });
  });
});
