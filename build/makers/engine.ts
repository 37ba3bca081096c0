import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { findEngine } from '../../src/engine/back/find.js';
import type { RecipeReply } from '../../src/studio/core/recipe_reply.js';

export interface Job {
  id?: string;
  recipe: string;
  params: Record<string, unknown>;
  out: string;
  /** A project file to work on. */
  open?: string;
  /** Measures what it promises. */
  judge?: boolean;
  /** Of all pictures: below 1 smaller and rougher. */
  quality?: { scale: number; samples: number };
  /** The one picture that is wanted, counted from 0; the others stay rough. */
  shot?: number;
  /** The size of all pictures. */
  card?: { wide: number; high: number };
}

export interface Done {
  id?: string;
  reply: RecipeReply;
  seconds: number;
  faults?: string[];
  /** Changes with anything the owner gets. */
  print?: string;
}

export interface Thing {
  blend: string;
  stl: string;
  glb: string;
}

export interface Things {
  tower: Thing;
  helmet: Thing;
  /** The same helmet with horns and a muzzle. */
  dragon: Thing;
  mascot: Thing;
  /** Its ears are much higher than its head, and its tail as high as its neck. */
  hare: Thing;
  /** Its back is as high as its neck. */
  dog: Thing;
  badge: Thing;
  flower: Thing;
  /** Too big for any printer. */
  giant: Thing;
  land: Record<string, unknown>;
}

/** Gives the jobs to one hidden engine and hands over every answer as it comes. */
export async function engineDoes(
  jobs: readonly (Job | { do: 'things'; out: string })[],
  each: (done: Done & { things?: Things }) => void,
): Promise<void> {
  const exe = findEngine('');
  if (!exe) throw new Error('There is no 3D engine. `npm test` fetches it.');
  const script = join(import.meta.dirname, 'tool.py');
  const args = ['-b', '--factory-startup', '-t', '2', '--python-exit-code', '1', '--python', script];
  const child = spawn(exe, args, { stdio: ['pipe', 'pipe', 'pipe'] });
  let trouble = '';
  child.stderr.on('data', (text: Buffer) => (trouble = (trouble + text.toString()).slice(-4000)));
  const ended = new Promise<number | null>((done, fail) => child.on('close', done).on('error', fail));
  child.stdin.end(jobs.map((job) => JSON.stringify(job) + '\n').join(''));
  for await (const line of createInterface({ input: child.stdout }))
    each(JSON.parse(line) as Done & { things?: Things });
  const code = await ended;
  if (code !== 0) throw new Error(`The 3D engine ended with ${code}.\n${trouble}`);
}

/** The jobs shared out to several engines, so that slow ones don't gather in one. */
export async function enginesDo(count: number, jobs: readonly Job[], each: (done: Done) => void) {
  const shares = Array.from({ length: Math.min(count, jobs.length) }, (_, i) =>
    jobs.filter((_job, k) => k % count === i),
  );
  await Promise.all(shares.map((share) => engineDoes(share, each)));
}
