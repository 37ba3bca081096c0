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
  /** The .blend file of the model to work on. */
  open?: string;
  /** Whether to check the result with judge.py. */
  judge?: boolean;
  /** The quality of all pictures. Values below 1 make them smaller and rougher, but faster. */
  quality?: { scale: number; samples: number };
  /** The number of the only picture that needs full quality, counted from 0. */
  shot?: number;
  /** The size of all pictures in pixels. */
  card?: { wide: number; high: number };
}

export interface Done {
  id?: string;
  reply: RecipeReply;
  seconds: number;
  faults?: string[];
  /** A digest of the result. It changes whenever anything changes that the owner gets. */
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
  /** The helmet with horns and a muzzle added. */
  dragon: Thing;
  mascot: Thing;
  /**
   * A hare with ears much higher than its head, and a tail as high as its neck. That makes it hard to find the head,
   * which has to nod on a bobblehead.
   */
  hare: Thing;
  /** A dog whose back is as high as its neck. */
  dog: Thing;
  badge: Thing;
  flower: Thing;
  /** A castle tower that is too large for any printer. */
  giant: Thing;
  land: Record<string, unknown>;
}

/** Runs the jobs one after another in one 3D engine without a window. Calls `each` with every result. */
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

/**
 * Splits the jobs between several engines. Neighboring jobs go to different engines, because the slow ones are often
 * next to each other.
 */
export async function enginesDo(count: number, jobs: readonly Job[], each: (done: Done) => void) {
  const shares = Array.from({ length: Math.min(count, jobs.length) }, (_, i) =>
    jobs.filter((_job, k) => k % count === i),
  );
  await Promise.all(shares.map((share) => engineDoes(share, each)));
}
