/*
 * Checks the walking routes against the furnished room, once with the founders alone and once with
 * the hires added. Seats come from the people and hire data, routes from routeToMaster and free
 * pixels from openFloor, so a change to any of these can fail here. The second test paints chairs
 * on an empty canvas and looks for their pixels at an agent's feet.
 */
import { expect, test } from 'vitest';
import { BASE_IDS } from '../../src/office/core/desks.js';
import type { Point } from '../../src/office/core/job.js';
import { PEOPLE, seatOf } from '../../src/office/core/people.js';
import { MAP_H, MAP_W, routeToMaster } from '../../src/office/core/routes.js';
import { HIRES } from '../../src/office/core/templates/index.js';
import { Canvas } from './paint/canvas.js';
import { openFloor, things, type Staff } from './scene.js';

/** How far a standing person's feet reach from their center, in pixels. */
const FEET = { x: 8, y: 0 };

/** Returns where a walk runs into walls or things, as "x,y" of the first pixel of each collision. */
function collisions(route: Point[], open: Uint8Array): string[] {
  const hits: string[] = [];
  // Kept from one leg to the next, so that a long overlap is reported once, at its first pixel.
  let free = true;
  for (let i = 1; i < route.length; i++) {
    const [x0, y0] = route[i - 1]!;
    const [x1, y1] = route[i]!;
    // Samples lie at most one pixel apart: from 10,20 to 13,24 the length is 5, which gives six
    // points. For a leg of length zero, `|| 1` below prevents 0 / 0.
    const steps = Math.ceil(Math.hypot(x1 - x0, y1 - y0));
    for (let s = 0; s <= steps; s++) {
      const x = Math.round(x0 + ((x1 - x0) * s) / (steps || 1));
      const y = Math.round(y0 + ((y1 - y0) * s) / (steps || 1));
      const clear = [-FEET.x, 0, FEET.x].every((dx) =>
        [-FEET.y, 0, FEET.y].every((dy) => open[(y + dy) * MAP_W + x + dx] === 1),
      );
      if (free && !clear) hits.push(`${x},${y}`);
      free = clear;
    }
  }
  return hits;
}

const founders = BASE_IDS.filter((id) => id !== '13').map((id) => [id, seatOf(PEOPLE[id]!)] as const);
const hires = Object.entries(HIRES).map(([id, hire]) => [id, hire.seat] as const);
/**
 * A hire can push founders sideways. In the hired room these seats replace the old ones, so nobody
 * is tested at both.
 */
const moved = Object.values(HIRES).flatMap((hire) =>
  Object.entries(hire.shift ?? {}).map(([id, dx]) => {
    const [x, y] = seatOf(PEOPLE[id]!);
    return [id, [x + dx, y]] as const;
  }),
);

test.each<[Staff, (readonly [string, Readonly<Point>])[]]>([
  ['founders', founders],
  ['hired', [...founders.filter(([id]) => !moved.some(([m]) => m === id)), ...moved, ...hires]],
])('%s walk to the Master Office without touching furniture or walls', (staff, people) => {
  const open = openFloor(staff);
  const hits = people.map(([id, [x, y]]) => [id, collisions(routeToMaster(id, [x, y]), open)]);
  expect(hits.filter(([, where]) => where!.length > 0)).toEqual([]);
});

test('an agent who steps back from a desk stands behind the chair, not on it', () => {
  const hidden = [...founders, ...hires].filter(([id, [x, y]]) => {
    const [, [, behind]] = routeToMaster(id, [x, y]) as [Point, Point];
    // Without a step up the picture there is no place behind the chair to check.
    if (behind >= y) return false;
    const chairs = Canvas.of(MAP_W, MAP_H);
    for (const thing of things(HIRES[id] ? 'hired' : 'founders'))
      if (thing.piece.passable && thing.y > behind) thing.piece.draw(chairs.at(thing.x, thing.y));
    return [-FEET.x, 0, FEET.x].some((dx) => chairs.get(x + dx, behind - 2) > 0);
  });
  expect(hidden.map(([id]) => id)).toEqual([]);
});
