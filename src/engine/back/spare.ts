import { Bridge } from './bridge.js';

interface Spare {
  bridge: Bridge;
  ready: Promise<unknown>;
  timer: NodeJS.Timeout;
}

/** How long an engine that has made a new model is kept, so that the editor can open the model in it. */
const HANDED_ON_MS = 30_000;
/** How long an engine that was started in advance is kept. Choosing a design may take that long. */
const WARM_MS = 3 * 60_000;

/** A running engine that is kept for the next job, because starting one takes longer than most of its work. */
let spare: Spare | null = null;

function keep(bridge: Bridge, ready: Promise<unknown>, ms: number): void {
  drop();
  spare = { bridge, ready, timer: setTimeout(drop, ms).unref() };
}

function drop(): void {
  clearTimeout(spare?.timer);
  void spare?.bridge.quit();
  spare = null;
}

/** Call this when the page was reloaded or Pelmora quits, because nobody will use the spare engine any more. */
export function killSpare(): void {
  spare?.bridge.kill();
  clearTimeout(spare?.timer);
  spare = null;
}

export function handOn(bridge: Bridge): void {
  keep(bridge, Promise.resolve(), HANDED_ON_MS);
}

/** Starts an engine in advance, when the owner is about to make something. */
export function warmUp(exe: string): void {
  if (spare && !spare.bridge.dead) return;
  const bridge = new Bridge(exe);
  const ready = bridge.start();
  ready.catch(() => {});
  keep(bridge, ready, WARM_MS);
}

/** Returns the spare engine, which may still hold another model. The caller must end it. */
export function takeSpare(exe: string): Pick<Spare, 'bridge' | 'ready'> | null {
  if (!spare || spare.bridge.exe !== exe || spare.bridge.dead) return null;
  const taken = spare;
  clearTimeout(taken.timer);
  spare = null;
  return taken;
}
