import { cpSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Bridge, openEdges, sceneFaces, sceneSize } from '../../src/engine/back/api.js';
import { findEngine } from '../../src/engine/back/find.js';
import type { InboxItem } from '../../src/office/core/state.js';
import { thumb } from './pictures.js';

const MODELS = [
  { name: 'toadstool-house', task: 'Toadstool house', parts: ['toadstool_house'], ago: 3, by: 'you' },
  {
    name: 'frog-and-snail',
    task: 'A frog on a mushroom with a snail friend, for a child’s shelf',
    parts: ['frog_on_mushroom', 'snail_figure'],
    ago: 26,
  },
  { name: 'name-keychain', task: 'Name keychain', parts: ['name_keychain'], ago: 50, by: 'you' },
  {
    name: 'twisted-vase',
    task: 'A twisted vase with flat sides, 15 cm tall, that prints without supports.',
    text: 'A vase that twists as it rises. Print it in vase mode with a 0.6 mm nozzle: no supports, about 9 hours.',
    parts: ['twisted_square_vase'],
    ago: 28,
  },
] as const;

interface Facts {
  faces: number;
  size: [number, number, number] | null;
  openEdges: number;
}

/**
 * Returns results with models that the 3D Workshop can edit. The 3D engine makes them the first time, and later
 * offices get copies. Without the engine, there are none.
 */
export async function demoModels(documents: string, at: (hoursAgo: number) => number): Promise<InboxItem[]> {
  const exe = findEngine('');
  if (!exe) return [];
  const kept = join(import.meta.dirname, '../../.cache/demo-models');
  if (!existsSync(kept)) await make(exe, kept);
  return Promise.all(
    MODELS.map(async ({ name, task, ago, ...more }): Promise<InboxItem> => {
      const dir = join(documents, 'Pelmora', 'Models', name);
      cpSync(join(kept, name), dir, { recursive: true });
      const file = (end: string) => join(dir, end);
      const facts = JSON.parse(readFileSync(file('facts.json'), 'utf8')) as Facts;
      rmSync(file('facts.json'));
      return {
        uid: `demo-${name}`,
        id: '04',
        task,
        files: [],
        text: '',
        at: at(ago),
        status: 'approved',
        kind: '3d',
        cost: 'by' in more ? 0 : 0.31,
        thumb: await thumb(readFileSync(file('preview.png'))),
        model: {
          dir,
          blend: file('model.blend'),
          glb: file('model.glb'),
          stl: file('model.stl'),
          preview: file('preview.png'),
          ...facts,
        },
        ...more,
      };
    }),
  );
}

async function make(exe: string, to: string): Promise<void> {
  const half = join(tmpdir(), `pelmora-demo-${process.pid}`);
  const engine = new Bridge(exe);
  await engine.start();
  for (const { name, parts } of MODELS) {
    const dir = join(half, name);
    mkdirSync(dir, { recursive: true });
    await engine.send({ cmd: 'reset' });
    await engine.send({ cmd: 'edit_apply', ops: parts.map((part) => ({ op: 'part', part, params: {} })) });
    for (const cmd of ['blend', 'glb', 'stl']) await engine.send({ cmd, path: join(dir, `model.${cmd}`) });
    await engine.send({ cmd: 'preview', path: join(dir, 'preview.png'), view: 'iso', size: 512 });
    const scene = await engine.send({ cmd: 'scene' });
    const facts = {
      faces: sceneFaces(scene),
      size: sceneSize(scene),
      openEdges: openEdges(await engine.send({ cmd: 'check' })),
    };
    writeFileSync(join(dir, 'facts.json'), JSON.stringify(facts));
  }
  await engine.quit();
  mkdirSync(join(to, '..'), { recursive: true });
  const whole = `${to}-${process.pid}`;
  cpSync(half, whole, { recursive: true });
  rmSync(half, { recursive: true });
  // Another process may have made the same models meanwhile.
  if (existsSync(to)) rmSync(whole, { recursive: true });
  else renameSync(whole, to);
}
