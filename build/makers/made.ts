import { join } from 'node:path';
import { tempDir } from '../../src/base/fixtures/temp_dir.js';
import { loadCatalog } from '../../src/studio/back/catalog.js';
import type { Values } from '../../src/studio/core/values.js';
import { engineDoes, type Done, type Job } from './engine.js';
import { jobOf, makeSamples } from './samples.js';

export const ROUGH = { scale: 0.08, samples: 0.04 };
export const makers = await loadCatalog();
export const folder = tempDir();
export const samples = await makeSamples(folder);

let count = 0;
export const outDir = () => join(folder, String(++count));

/** Runs makers with these values and returns their results, for tests. */
export async function runMakers(
  works: [id: string, values: Values, open?: string][],
  quality = ROUGH,
): Promise<(Done & { job: Job })[]> {
  const jobs = works.map(([id, values, open]) => {
    const maker = makers.find((one) => one.id === id)!;
    const job = { ...jobOf(maker, values, samples, outDir()), judge: true, quality };
    return open ? { ...job, open } : job;
  });
  const done: (Done & { job: Job })[] = [];
  await engineDoes(jobs, (one) => done.push({ ...one, job: jobs[done.length]! }));
  return done;
}

/** Returns how many separate sections of a flat model a vertical line at `x` crosses. */
export function countSections(f: Float32Array, x: number): number {
  const found: number[][] = [];
  for (let i = 0; i < f.length; i += 9) {
    const ys = [0, 3, 6].flatMap((k) => {
      const [a, b] = [i + k, i + ((k + 3) % 9)];
      if (f[a]! < x === f[b]! < x) return [];
      return f[a + 1]! + ((x - f[a]!) / (f[b]! - f[a]!)) * (f[b + 1]! - f[a + 1]!);
    });
    if (ys.length) found.push(ys.toSorted((a, b) => a - b));
  }
  let [total, end] = [0, -Infinity];
  for (const [from, to] of found.toSorted(([a], [b]) => a! - b!)) {
    if (from! > end + 0.4) total++;
    end = Math.max(end, to!);
  }
  return total;
}
