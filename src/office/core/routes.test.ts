import { expect, test } from 'vitest';
import type { Point } from './job.js';
import { PEOPLE, seatOf } from './people.js';
import { MASTER_DESK, routeToMaster } from './routes.js';

const tail = [
  [1040, 378],
  [1232, 378],
  [1232, 298],
  [1325, 298],
];

test('agent 01 walks round the desk, out of the door and along the lobby', () => {
  expect(routeToMaster('01', seatOf(PEOPLE['01']!))).toEqual([
    [167, 146],
    [167, 128],
    [228, 128],
    [228, 212],
    [163, 212],
    [163, 272],
    [163, 272],
    [163, 478],
    [1040, 478],
    ...tail,
  ]);
});

test('agent 05 joins the way behind the lobby lane', () => {
  const route = routeToMaster('05', seatOf(PEOPLE['05']!));
  expect(route.slice(-6)).toEqual([[1033, 272], [1040, 272], ...tail]);
});

test('the receptionist starts beside the desk, and agent 13 has no way to walk', () => {
  expect(routeToMaster('11', seatOf(PEOPLE['11']!))[0]).toEqual([617, 338]);
  expect(routeToMaster('13', [1330, 238])).toEqual([[1330, 238], MASTER_DESK]);
});

test('every walk turns only at right angles, apart from the last step to the desk', () => {
  const seats: [string, Point][] = Object.keys(PEOPLE)
    .filter((id) => id !== 'mascot' && id !== '13')
    .map((id) => [id, seatOf(PEOPLE[id]!)]);
  seats.push(['17', [878, 150]], ['18', [1346, 442]]);
  for (const [id, seat] of seats) {
    const route = routeToMaster(id, seat);
    const slanted = route.filter((p, i) => i > 0 && p[0] !== route[i - 1]![0] && p[1] !== route[i - 1]![1]);
    expect(slanted, id).toEqual([]);
  }
});

test('a walk never changes the shared route points', () => {
  const route = routeToMaster('06', [163.5, 620]);
  route.at(-1)![0] = 0;
  expect(MASTER_DESK).toEqual([1325, 298]);
});
