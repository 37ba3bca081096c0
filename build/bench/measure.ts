/** What Pelmora took, and what the same took with nothing around it, one right after the other. */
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

/** Of several pairs the one in the middle: a busy moment of the machine spoils single ones. */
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

/** One picture of a 60 Hz screen. */
export const FRAME = 1000 / 60;
export const row60 = (what: string, ms: number): void => row(what, { ms, bare: FRAME }, 'frame');
