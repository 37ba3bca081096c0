import { spawn } from 'node:child_process';
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { convert } from '../../src/editor/back/handoff.js';
import { EditSession } from '../../src/editor/back/session.js';
import { Bridge } from '../../src/engine/back/bridge.js';
import { findEngine } from '../../src/engine/back/find.js';
import type { Measured } from './cutlib.js';
import { pairs } from './measure.js';
import { ring } from './models.js';

const RUNS = 3;
/** The sizes of the rings to measure with. `ring` makes about this many faces from `sides`. */
const MODELS = [
  { faces: '10,000', sides: 71 },
  { faces: '300,000', sides: 387 },
];

async function took(work: () => Promise<unknown>): Promise<number> {
  const from = performance.now();
  await work();
  return performance.now() - from;
}

/** Starts Blender without Pelmora's scripts. It runs the Python code that it is sent. */
async function plainEngine(exe: string) {
  const script = join(import.meta.dirname, 'plain_engine.py');
  const args = ['-b', '--factory-startup', '--python-exit-code', '1', '--python', script];
  const engine = spawn(exe, args, { stdio: ['pipe', 'pipe', 'ignore'] });
  const lines = createInterface(engine.stdout)[Symbol.asyncIterator]();
  const done = async () => {
    for (;;) {
      const { value, done: ended } = await lines.next();
      if (ended) throw new Error('The plain engine ended.');
      if (value === '@@done') return;
    }
  };
  await done();
  return {
    run(code: string) {
      engine.stdin.write(`${JSON.stringify(code)}\n`);
      return done();
    },
    kill: () => engine.kill(),
  };
}

async function starting(exe: string): Promise<Measured> {
  const pair = await pairs(RUNS, async () => {
    const ours = new Bridge(exe);
    const ms = await took(() => ours.start());
    ours.kill();
    let plain: Awaited<ReturnType<typeof plainEngine>> | undefined;
    const bare = await took(async () => (plain = await plainEngine(exe)));
    plain?.kill();
    return { ms, bare };
  });
  return { what: '3D engine, start to ready', ...pair, than: 'plain Blender' };
}

async function working(exe: string, dir: string, faces: string, sides: number): Promise<Measured[]> {
  mkdirSync(dir);
  const [stl, blend] = [join(dir, 'ring.stl'), join(dir, 'model.blend')];
  ring(stl, sides);
  const maker = new Bridge(exe);
  await maker.start();
  for (const cmd of [
    { cmd: 'user_import', path: stl, fmt: 'stl', name: 'Ring' },
    { cmd: 'user_import_finish', scale: 1 },
    { cmd: 'blend', path: blend },
  ]) {
    const { ok, error } = await maker.send(cmd);
    if (!ok) throw new Error(error);
  }
  maker.kill();

  const session = new EditSession({ exe, src: blend });
  const plain = await plainEngine(exe);
  const q = (name: string) => JSON.stringify(join(dir, name));
  const saved = `bpy.ops.wm.save_as_mainfile(filepath=${q('plain.blend')}, copy=True)`;
  const glb = `bpy.ops.export_scene.gltf(filepath=${q('plain.glb')})`;
  const picture = `s = bpy.context.scene; s.render.engine = 'CYCLES'; s.cycles.samples = 6; s.cycles.use_denoising = False; s.render.resolution_x = s.render.resolution_y = 768; s.render.filepath = ${q('plain.png')}; bpy.ops.render.render(write_still=True)`;
  const print = `bpy.ops.wm.stl_export(filepath=${q('plain.stl')})`;
  try {
    await plain.run(
      `bpy.ops.object.select_all(action='SELECT'); bpy.data.objects['Camera'].select_set(False); bpy.ops.object.delete(); bpy.ops.wm.stl_import(filepath=${q('ring.stl')})`,
    );
    let { snap, parts } = await session.open();
    const edit = await pairs(RUNS, async () => ({
      ms: await took(async () => {
        const ids = parts.map(({ id }) => id);
        ({ snap, parts } = await session.apply(snap, [{ op: 'mirror', ids, axis: 'x' }]));
      }),
      bare: await took(() =>
        plain.run(
          `bpy.ops.transform.mirror(constraint_axis=(True, False, False)); bpy.ops.object.transform_apply(); ${saved}; ${glb}`,
        ),
      ),
    }));
    // Drills a hole inward from the outermost point of the ring.
    const drill = await pairs(RUNS, async () => ({
      ms: await took(() =>
        session.preview(
          snap,
          [
            {
              op: 'joint',
              id: parts[0]!.id,
              kind: 'hole',
              at: [-55, 0, 0],
              normal: [-1, 0, 0],
              dia: 5,
              depth: 8,
            },
          ],
          parts[0]!.id,
        ),
      ),
      bare: await took(() =>
        plain.run(
          `ring = bpy.context.object; bpy.ops.mesh.primitive_cylinder_add(radius=2.5, depth=16, location=(-55, 0, 0), rotation=(0, 1.5708, 0)); tool = bpy.context.object; m = ring.modifiers.new('hole', 'BOOLEAN'); m.object = tool; m.solver = 'EXACT'; ring.evaluated_get(bpy.context.evaluated_depsgraph_get()).to_mesh(); ring.modifiers.clear(); bpy.data.objects.remove(tool); bpy.context.view_layer.objects.active = ring; ring.select_set(True); ${glb}`,
        ),
      ),
    }));
    const save = await pairs(RUNS, async () => ({
      ms: await took(() => session.save(snap, [])),
      bare: await took(() =>
        plain.run(
          `${saved}; ${glb}; ${print}; bpy.ops.wm.obj_export(filepath=${q('plain.obj')}); ${picture}`,
        ),
      ),
    }));
    const handOver = await pairs(RUNS, async () => ({
      ms: await took(async () => {
        const file = await session.exportStl(snap, [], join(dir, 'print.stl'));
        convert({ stl: file, outPath: join(dir, 'print.3mf') });
      }),
      bare: await took(() => plain.run(print)),
    }));
    return [
      { what: `Edit ${faces} faces`, ...edit, than: 'plain Blender' },
      { what: `Drill ${faces} faces`, ...drill, than: "plain Blender's exact solver" },
      { what: `Save ${faces} faces`, ...save, than: "plain Blender's files and picture" },
      { what: `3MF of ${faces} faces`, ...handOver, than: "plain Blender's STL" },
    ];
  } finally {
    plain.kill();
    await session.close();
    rmSync(dir, { recursive: true, force: true });
  }
}

/** Times each step of the 3D editor, compared with Blender doing the same without Pelmora's scripts. */
export async function engineWork(temp: string): Promise<Measured[]> {
  const exe = findEngine('');
  if (!exe) {
    console.log("3D engine: skipped, it isn't here");
    return [];
  }
  const found = [await starting(exe)];
  for (const { faces, sides } of MODELS)
    found.push(...(await working(exe, join(temp, `faces-${sides}`), faces, sides)));
  return found;
}
