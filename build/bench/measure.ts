/**
 * Two times in milliseconds, measured right after each other: `ms` for Pelmora, `bare` for the same work without it.
 */
export interface Pair {
  ms: number;
  bare: number;
}

export const at = <T>(sorted: T[], part: number): T => sorted[Math.floor(sorted.length * part)]!;
export const middle = (values: number[]): number =>
  at(
    values.toSorted((a, b) => a - b),
    0.5,
  );

/**
 * Measures several times and returns the pair with the median ratio, because single measurements suffer when the
 * machine is busy.
 */
export async function pairs(count: number, measure: () => Pair | Promise<Pair>): Promise<Pair> {
  const all: Pair[] = [];
  while (all.length < count) all.push(await measure());
  return middlePair(all);
}

export function middlePair(all: Pair[]): Pair {
  return at(
    all.toSorted((a, b) => a.ms / a.bare - b.ms / b.bare),
    0.5,
  );
}

export function timed(run: () => unknown): number {
  const from = performance.now();
  run();
  return performance.now() - from;
}

export function row(what: string, { ms, bare }: Pair, than: string): void {
  const times = (ms / bare).toFixed(ms < bare * 10 ? 1 : 0);
  console.log(
    `${what.padEnd(36)}${ms.toFixed(ms < 10 ? 2 : 0).padStart(7)} ms  ${times.padStart(5)} × ${than}`,
  );
}

/** The time between two frames of a 60 Hz screen, in milliseconds. */
export const FRAME = 1000 / 60;
export const row60 = (what: string, ms: number): void => row(what, { ms, bare: FRAME }, 'frame');
