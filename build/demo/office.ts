import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { defaults, teamFrom } from '../../src/office/core/defaults.js';
import type { InboxItem, OfficeState, Schedule } from '../../src/office/core/state.js';
import { demoModels } from './models.js';
import { png, post, preview, thumb } from './pictures.js';
import { RESULTS } from './results.js';
import { glb, stl, vase } from './vase.js';

const HOUR = 3_600_000;

/**
 * Returns the office of a small 3D printing business after some busy weeks. Its pictures and models are written to
 * `documents`, the owner's Documents folder.
 */
export async function demoOffice(documents: string, now = new Date()): Promise<OfficeState> {
  const at = (hoursAgo: number) => now.getTime() - hoursAgo * HOUR;
  const state = defaults(now.getTime());
  Object.assign(state.settings, {
    setupDone: true,
    typePicked: true,
    biz: {
      type: 'printing3d',
      name: 'Maple Street Prints',
      about: 'A two-person workshop with three printers. We make planters, vases and custom gifts to order.',
      services: 'Planters from $14, vases from $24, custom medals and signs on request',
      area: 'We ship in the US and Canada; pickup on Maple Street',
      hours: 'Monday to Friday, 9 to 5',
      contact: 'hello@maplestreet.example',
      tone: 'Warm, short and never pushy',
    },
  });
  state.team = teamFrom('printing3d');
  state.team['06']!.budget = 3;

  const written: InboxItem[] = RESULTS.map(({ ago, ...result }, i) => ({
    uid: `demo${i}`,
    files: [],
    at: at(ago),
    ...(!result.error && { status: 'new' as const }),
    ...result,
    ...(result.turns && {
      turns: result.turns.map((turn) => ({ ...turn, answer: result.text, at: at(ago) })),
    }),
  }));
  const models = await demoModels(documents, at);
  state.inbox = [
    ...written,
    ...(models.length ? models : [await vaseItem(documents, at(28))]),
    await postItem(documents, at(20)),
  ].sort((a, b) => b.at - a.at);
  state.schedules = schedules(at(24 * 20), at(1.5));
  state.biz = { on: true };

  Object.assign(state.usage, {
    cost: 6.84,
    inTok: 1_240_000,
    outTok: 318_000,
    agents: {
      '01': 0.62,
      '02': 0.41,
      '04': 3.18,
      '06': 0.74,
      '08': 0.97,
      '09': 0.29,
      '13': 0.38,
      '17': 0.25,
    },
  });
  state.stats = { first: at(24 * 33), delivered: 148 };
  state.review = { done: true, asked: 1, at: at(24 * 26) };
  state.starterDone = true;
  return state;
}

function schedules(created: number, lastRun: number): Schedule[] {
  const every = { created, lastRun: 0, dow: '1' };
  return [
    {
      ...every,
      uid: 'plan',
      agent: '13',
      task: 'Plan my day: what should I do first, and who on the team takes what?',
      freq: 'weekdays',
      time: '08:30',
      lastRun,
    },
    {
      ...every,
      uid: 'posts',
      agent: '06',
      task: 'Write this week of social posts. One of them shows a print being made.',
      freq: 'weekly',
      time: '09:00',
    },
    {
      ...every,
      uid: 'books',
      agent: '09',
      task: 'List what I have to enter in the books this week, and remind me of missing receipts.',
      freq: 'weekly',
      dow: '5',
      time: '16:00',
      paused: true,
    },
    {
      ...every,
      uid: 'morning',
      agent: '18',
      biz: 'plan',
      task: "Morning plan: new orders, low stock, what's trending and today's jobs",
      freq: 'daily',
      time: '08:00',
      lastRun: Date.now(),
    },
  ];
}

async function vaseItem(documents: string, at: number): Promise<InboxItem> {
  const dir = join(documents, 'Pelmora', 'Models', 'twisted-vase');
  const file = (name: string) => join(dir, name);
  const shape = vase();
  mkdirSync(dir, { recursive: true });
  writeFileSync(file('model.glb'), glb(shape));
  writeFileSync(file('model.stl'), stl(shape));
  writeFileSync(file('preview.png'), await png(preview));
  return {
    uid: 'demovase',
    id: '04',
    task: 'A twisted vase with flat sides, 15 cm tall, that prints without supports.',
    files: [],
    text: 'A nine-sided vase that twists as it rises. Print it in vase mode with a 0.6 mm nozzle: no supports, about 9 hours.',
    at,
    status: 'approved',
    kind: '3d',
    cost: 0.94,
    thumb: await thumb(preview),
    model: {
      dir,
      // Only the 3D engine can write a .blend file, and this office is also created without the engine.
      blend: file('model.glb'),
      glb: file('model.glb'),
      stl: file('model.stl'),
      preview: file('preview.png'),
      faces: shape.length,
      size: [92, 92, 150],
      openEdges: 0,
    },
  };
}

async function postItem(documents: string, at: number): Promise<InboxItem> {
  const dir = join(documents, 'Pelmora', 'Pictures');
  const path = join(dir, 'twisted-vase-post.png');
  mkdirSync(dir, { recursive: true });
  writeFileSync(path, await png(post));
  return {
    uid: 'demopost',
    id: '17',
    task: 'A square post: the terracotta vase with dried grasses on a table, afternoon light.',
    files: [],
    text: '',
    at,
    status: 'new',
    kind: 'img',
    cost: 0.05,
    thumb: await thumb(post),
    pics: [{ path, mime: 'image/png' }],
  };
}
