import { PlainError } from '../../../base/core/plain_error.js';
import type { CutoutJob, EnlargeJob, RuntimeInfo } from '../../core/jobs.js';
import { floatArray, halfArray } from '../../core/photo_core.js';

/** The parts of the neural-network runtime that are used here. It is loaded from a downloaded pack. */

interface Tensor {
  readonly type: string;
  readonly data: Float32Array | Uint16Array | ArrayLike<number>;
}
interface Session {
  readonly inputNames: readonly string[];
  readonly outputNames: readonly string[];
  readonly inputMetadata?: readonly { type?: string }[];
  run(inputs: Record<string, Tensor>): Promise<Record<string, Tensor>>;
  release(): Promise<void>;
}
interface Runtime {
  env: {
    logLevel: string;
    wasm: { wasmPaths: string; numThreads: number; proxy: boolean };
  };
  InferenceSession: { create(model: string, options: object): Promise<Session> };
  Tensor: new (type: string, data: Float32Array | Uint16Array, dims: readonly number[]) => Tensor;
}

let runtime: { pack: string; ort: Runtime } | undefined;
let current: { key: string; session: Session; half: boolean; ep: 'webgpu' | 'wasm' } | undefined;

export function threads(wished: number): number {
  if (!crossOriginIsolated) return 1;
  return wished > 0 ? wished : Math.min(8, Math.max(1, (navigator.hardwareConcurrency || 2) - 1));
}

async function loadOrt(rt: RuntimeInfo): Promise<Runtime> {
  if (runtime?.pack === rt.pack) return runtime.ort;
  // A page can't replace the runtime that it has loaded.
  if (runtime) throw new PlainError('The photo AI needs a restart. Try again.');
  const ort = (await import(rt.base + rt.entry)) as Runtime;
  Object.assign(ort.env.wasm, { wasmPaths: rt.base, numThreads: threads(rt.threads), proxy: false });
  ort.env.logLevel = 'error';
  runtime = { pack: rt.pack, ort };
  return ort;
}

async function open({ rt, model }: CutoutJob | EnlargeJob) {
  const key = `${rt.pack}|${model.url}`;
  if (current?.key === key) return current;
  const before = current;
  current = undefined;
  await before?.session.release().catch(() => {});
  const { InferenceSession } = await loadOrt(rt);
  const create = (executionProviders: string[]) =>
    InferenceSession.create(model.url, { executionProviders, graphOptimizationLevel: 'all' });
  let ep: 'webgpu' | 'wasm' = rt.gpu ? 'webgpu' : 'wasm';
  const session = await create(rt.gpu ? ['webgpu', 'wasm'] : ['wasm']).catch((error: unknown) => {
    if (!rt.gpu) throw error;
    // The graphics card can't run this model, so use the processor.
    ep = 'wasm';
    return create(['wasm']);
  });
  current = { key, session, half: session.inputMetadata?.[0]?.type === 'float16', ep };
  return current;
}

interface Model {
  ep: 'webgpu' | 'wasm';
  /** Runs the model on one planar picture. Returns the values of its first output. */
  run(data: Float32Array, width: number, height: number): Promise<ArrayLike<number>>;
}

/** Converts the values to the precision that the model needs. */
function tensorIn(half: boolean, data: Float32Array, dims: readonly number[]): Tensor {
  const { Tensor } = runtime!.ort;
  return half ? new Tensor('float16', halfArray(data), dims) : new Tensor('float32', data, dims);
}

function tensorOut({ type, data }: Tensor): ArrayLike<number> {
  if (type !== 'float16') return data;
  return data instanceof Uint16Array ? floatArray(data) : Float32Array.from(data);
}

export async function loadModel(job: CutoutJob | EnlargeJob): Promise<Model> {
  const { session, half, ep } = await open(job);
  return {
    ep,
    async run(data, width, height) {
      const input = tensorIn(half, data, [1, 3, height, width]);
      const outputs = await session.run({ [session.inputNames[0]!]: input });
      return tensorOut(outputs[session.outputNames[0]!]!);
    },
  };
}
