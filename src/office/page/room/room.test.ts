import { beforeEach, expect, test, vi } from 'vitest';
import { routeToMaster } from '../../core/routes.js';
import { fakeBack } from '../testing/fake_back.js';

type Room = typeof import('./agents.js') &
  typeof import('./walking.js') &
  typeof import('./pointer.js') &
  typeof import('./records.js');

let room: Room;
let hidden = false;
/** Ids of the agents for whom nextInQueue() was called. */
let next: string[];

beforeEach(async () => {
  vi.useFakeTimers();
  vi.resetModules();
  fakeBack();
  Object.defineProperty(document, 'hidden', { configurable: true, get: () => hidden });
  hidden = false;
  next = [];
  (await import('../actions.js')).provide({ nextInQueue: (agent) => void next.push(agent.id) });
  room = {
    ...(await import('./agents.js')),
    ...(await import('./walking.js')),
    ...(await import('./pointer.js')),
    ...(await import('./records.js')),
  };
});

function deliver(id: string) {
  const agent = room.A[id];
  room.startWalk(agent, routeToMaster(id, agent.seat), 'delivering');
  return agent;
}

test('an agent walks to the desk, hands over the work for 1.6 seconds, walks back and starts the next job', () => {
  const agent = deliver('02');
  const pauses: number[] = [];
  for (let frame = 0; frame < 60 * 60 && agent.path; frame++) {
    room.stepAgent(agent, 1 / 60);
    if (agent.pause > 0) {
      pauses.push(agent.pause);
      expect([agent.pos, agent.dir, agent.state]).toEqual([[1325, 298], 'up', 'delivering']);
    }
  }
  expect(pauses.length / 60).toBeCloseTo(1.6, 1);
  expect([agent.state, agent.pos, next]).toEqual(['idle', agent.seat, ['02']]);
});

test('a step ends exactly at a waypoint that is within reach', () => {
  const agent = deliver('06');
  agent.path = [
    [0, 0],
    [10, 0],
    [10, 50],
  ];
  agent.pos = [0, 0];
  room.stepAgent(agent, 0.1);
  expect([agent.pos, agent.dir]).toEqual([[10, 0], 'right']);
  room.stepAgent(agent, 0.1);
  expect([agent.pos[0], Math.round(agent.pos[1]), agent.dir]).toEqual([10, 14, 'down']);
});

test('agents who hand over work at the same time stand at different places', () => {
  const agents = ['02', '02x', '02y'].map((id) => {
    room.A[id] = { ...room.newAgent(id, room.A['02'].seat) };
    room.startWalk(room.A[id], routeToMaster('02', room.A[id].seat), 'delivering');
    return room.A[id];
  });
  while (agents[0].pause <= 0) for (const agent of agents) room.stepAgent(agent, 0.1);
  const places = agents.map(({ aside }) => aside!);
  expect(new Set(places).size).toBe(3);
  expect(Math.min(...places.map(Math.abs))).toBeGreaterThan(40);
});

test('hiding the window seats everybody, and only interrupted deliveries are walked later', () => {
  const bringing = deliver('01');
  const alsoBringing = deliver('06');
  const handing = deliver('07');
  handing.pause = 1;
  const returning = deliver('08');
  returning.state = 'returning';
  hidden = true;
  room.seatWalkers();
  expect([bringing, handing, returning].map((a) => [a.path, a.state, !!a.pendingWalk])).toEqual([
    [null, 'idle', true],
    [null, 'idle', false],
    [null, 'idle', false],
  ]);
  expect(next).toEqual(['01', '06', '07', '08']);

  hidden = false;
  room.releasePendingWalks();
  vi.advanceTimersByTime(350);
  expect([bringing.state, alsoBringing.state]).toEqual(['delivering', 'idle']);
  alsoBringing.state = 'working';
  vi.advanceTimersByTime(900);
  expect([alsoBringing.state, alsoBringing.pendingWalk]).toEqual(['working', true]);
});

test('a hire moves their neighbor once, and can leave only without work', async () => {
  expect(room.enableHire('17')).toBe(true);
  expect(room.enableHire('17')).toBe(false);
  expect([room.A['04'].seat, room.A['04'].pos]).toEqual([
    [812.5, 149],
    [812.5, 149],
  ]);
  const { S } = await import('../state/office.js');
  expect(S.team['17']).toMatchObject({ role: 'Image Creator', img: true, provider: '' });

  expect(room.enableHire('18', true)).toBe(true);
  expect([room.A['18'].state, room.A['18'].pos, room.IDS.at(-1)]).toEqual(['returning', [1325, 298], '18']);
  expect(room.disableHire('18')).toBe(false);
  room.sitDown(room.A['18']);
  S.team['18'].name = 'Maya';
  expect(room.disableHire('18')).toBe(true);
  expect(room.IDS).not.toContain('18');
  room.enableHire('18');
  expect(S.team['18'].name).toBe('Maya');
});

test('finds the agent under the pointer', () => {
  // The figure of 01 is the box from 146, 100 to 188, 149.
  expect(room.hit(142, 96)).toBe('01');
  expect(room.hit(141, 96)).toBeUndefined();
  deliver('01').pos = [500, 478];
  expect(room.hit(150, 120)).toBeUndefined();
  expect(room.hit(516, 416)).toBe('01');
  expect(room.hit(517, 470)).toBeUndefined();
});

test('a walk ends without animation frames, and all its animations are canceled', async () => {
  const frames = vi.fn().mockImplementationOnce((draw: (now: number) => void) => draw(0));
  vi.stubGlobal('requestAnimationFrame', frames);
  const pen = new Proxy({}, { get: () => () => ({ width: 10 }), set: () => true });
  const moves = new Set<object>();
  HTMLElement.prototype.animate = () => {
    const move = { cancel: () => void moves.delete(move) };
    moves.add(move);
    return move as Animation;
  };
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(pen as never);
  document.body.innerHTML = '<canvas id="map"></canvas><div id="walkers"></div><div id="mapTip"></div>';
  const { startRoom } = await import('./room.js');
  const agent = deliver('02');
  startRoom();
  vi.advanceTimersByTime(120_000);
  expect([agent.state, next, moves.size]).toEqual(['idle', ['02'], 0]);
  vi.unstubAllGlobals();
});
