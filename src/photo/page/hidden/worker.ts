import { PlainError } from '../../../base/core/plain_error.js';
import type { AiJob, Made, PlmAi, Probed } from '../../core/jobs.js';
import { cutout, NoProduct } from './cutout.js';
import { enlarge } from './enlarge.js';

/** The hidden page that runs the photo AI. It runs one job at a time, and answers each exactly once. */

declare const plmAi: PlmAi;

interface Gpu {
  requestAdapter(): Promise<{ info?: { vendor?: string; description?: string } } | null>;
}

async function probe(): Promise<Probed> {
  const { gpu } = navigator as unknown as { gpu?: Gpu };
  const adapter = (await gpu?.requestAdapter().catch(() => null)) ?? null;
  const { vendor = '', description = '' } = adapter?.info ?? {};
  return {
    webgpu: adapter !== null,
    coi: crossOriginIsolated,
    cores: navigator.hardwareConcurrency || 1,
    adapter: `${vendor} ${description}`.trim(),
  };
}

function work(job: AiJob): Promise<Probed | Made> {
  const say = (text: string) => plmAi.progress(job.id, text);
  switch (job.op) {
    case 'probe':
      return probe();
    case 'cutout':
      return cutout(job, say);
    case 'enlarge':
      return enlarge(job, say);
    default:
      throw new Error('unknown job');
  }
}

async function answer(job: AiJob): Promise<void> {
  try {
    plmAi.done({ id: job.id, ok: true, ...(await work(job)) });
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    const blameless = error instanceof PlainError;
    const full = !blameless && /memory|allocat|Aborted\(\)|OOM/i.test(message);
    const sentence = full
      ? "The photo AI ran out of memory. Try a smaller photo, or 'Fast' quality."
      : message.slice(0, 300);
    const empty = error instanceof NoProduct;
    plmAi.done({ id: job.id, ok: false, plain: full || blameless, blameless, empty, error: sentence });
  }
}

let last = Promise.resolve();
plmAi.onJob((job) => {
  last = last.then(() => answer(job));
});
plmAi.ready();
