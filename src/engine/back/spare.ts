import { Bridge } from './bridge.js';

interface Spare {
  bridge: Bridge;
  ready: Promise<unknown>;
  end: NodeJS.Timeout;
}

/** An engine that made a new model waits so long for the editor to open it. */
const HANDED_ON_MS = 30_000;
/** Long enough to choose a design. */
const WARM_MS = 3 * 60_000;

/** Starting an engine takes longer than most of its work, so one may wait for whoever needs it next. */
let spare: Spare | null = null;

function keep(bridge: Bridge, ready: Promise<unknown>, ms: number): void {
  drop();
  spare = { bridge, ready, end: setTimeout(drop, ms).unref() };
}

function drop(): void {
  clearTimeout(spare?.end);
  void spare?.bridge.quit();
  spare = null;
}

/** Whoever it waited for is gone. */
export function killSpare(): void {
  spare?.bridge.kill();
  clearTimeout(spare?.end);
  spare = null;
}

export function handOn(bridge: Bridge): void {
  keep(bridge, Promise.resolve(), HANDED_ON_MS);
}

/** The owner is about to make something. */
export function warmUp(exe: string): void {
  if (spare && !spare.bridge.dead) return;
  const bridge = new Bridge(exe);
  const ready = bridge.start();
  ready.catch(() => {});
  keep(bridge, ready, WARM_MS);
}

/** It may still hold somebody's model. Whoever takes it ends it. */
export function takeSpare(exe: string): Pick<Spare, 'bridge' | 'ready'> | null {
  if (!spare || spare.bridge.exe !== exe || spare.bridge.dead) return null;
  const taken = spare;
  clearTimeout(taken.end);
  spare = null;
  return taken;
}
