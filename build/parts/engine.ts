import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { findEngine } from '../../src/engine/back/find.js';

export interface Job {
  do: 'draw' | 'check' | 'stl' | 'catalogue' | 'outlines' | 'photo';
  ids?: string[];
  [option: string]: unknown;
}

/** Runs the job in a 3D engine without a window. Calls `each` with every result. */
export async function engineDoes<T>(job: Job, each: (result: T) => void): Promise<void> {
  const exe = findEngine('');
  if (!exe) throw new Error('There is no 3D engine. `npm test` fetches it.');
  const script = join(import.meta.dirname, 'tool.py');
  const args = ['-b', '--factory-startup', '--python-exit-code', '1', '--python', script, '--'];
  const child = spawn(exe, [...args, JSON.stringify(job)], { stdio: ['ignore', 'pipe', 'pipe'] });
  let trouble = '';
  child.stderr.on('data', (text: Buffer) => (trouble = (trouble + text.toString()).slice(-4000)));
  const ended = new Promise<number | null>((done, fail) => child.on('close', done).on('error', fail));
  for await (const line of createInterface({ input: child.stdout })) each(JSON.parse(line) as T);
  const code = await ended;
  if (code !== 0) throw new Error(`The 3D engine ended with ${code}.\n${trouble}`);
}

/**
 * Splits the parts between several engines. Neighboring parts go to different engines, because the slow ones are
 * often next to each other.
 */
export async function enginesDo<T>(count: number, job: Job, each: (result: T) => void): Promise<void> {
  const ids = job.ids ?? [];
  const shares = Array.from({ length: Math.min(count, ids.length) }, (_, i) =>
    ids.filter((_id, k) => k % count === i),
  );
  await Promise.all(shares.map((share) => engineDoes({ ...job, ids: share }, each)));
}
