import { Worker } from 'node:worker_threads';
import { answerSafely, type ModuleContext } from '../../base/back/context.js';
import { WHERE } from '../../base/back/plain_errors.js';
import { isRecord } from '../../base/core/result.js';
import { LICENCE, type Catalog, type Thumb, type Values } from '../core/catalog.js';
import type { CutCalls } from '../core/channels.js';
import { PlainError } from '../../base/core/plain_error.js';
import { readFonts } from './fonts.js';
import { CutQueue, isStale, type Thread } from './queue.js';
import { save } from './save.js';

const HEAP_MB = 1024;
const MOST_THUMBS = 24;

let fonts: Record<string, Uint8Array> | undefined;

function startWorker(): Thread {
  return new Worker(new URL('./cutlib_worker.js', import.meta.url), {
    workerData: { fonts: (fonts ??= readFonts()) },
    resourceLimits: { maxOldGenerationSizeMb: HEAP_MB },
  });
}

type Context = Pick<ModuleContext, 'handle' | 'log' | 'jobDir' | 'onPageReset'>;

export function register(ctx: Context, start = startWorker): void {
  const queue = new CutQueue(start);
  let catalog: Catalog | undefined;
  let newestPreview = 0;
  const thumbs = new Map<string, Thumb>();
  ctx.onPageReset(() => queue.clear());

  answerSafely<CutCalls>(
    ctx,
    'cutlib',
    {
      async catalog() {
        if (!catalog) {
          const reply = await queue.ask('catalog');
          if (isStale(reply)) return reply;
          catalog = reply;
        }
        return { ok: true, ...catalog, licence: LICENCE };
      },
      async thumbs(ids) {
        if (!Array.isArray(ids)) throw new PlainError('Nothing to show.');
        const wantedIds = [...new Set(ids.filter(okId))].slice(0, MOST_THUMBS);
        const missing = wantedIds.filter((id) => !thumbs.has(id));
        if (missing.length > 0) {
          const reply = await queue.ask('thumbs', [missing]);
          if (isStale(reply)) return reply;
          for (const thumb of reply) {
            if ('error' in thumb) ctx.log('cutlib thumb', thumb.id, thumb.error);
            else thumbs.set(thumb.id, thumb);
          }
        }
        return { ok: true, items: wantedIds.flatMap((id) => thumbs.get(id) ?? []) };
      },
      async preview(id, values, size) {
        const args = design(id, values, size);
        const request = ++newestPreview;
        return await queue.ask('preview', args, () => request !== newestPreview);
      },
      async export(id, values, size) {
        const files = await queue.ask('files', design(id, values, size));
        return isStale(files) ? files : { ok: true, ...(await save(files, ctx.jobDir)) };
      },
    },
    { folder: WHERE },
  );
}

function okId(id: unknown): id is string {
  return typeof id === 'string' && /^[a-z0-9-]{3,48}$/.test(id);
}

/** Cleans what the page sent. The template later checks the values against its fields. */
function design(id: unknown, values: unknown, size: unknown): [string, Values, number | undefined] {
  if (!okId(id)) throw new PlainError("That template isn't in the library.");
  return [id, okValues(values), okSize(size)];
}

function okSize(size: unknown): number | undefined {
  return typeof size === 'number' && size > 0 && size < 10_000 ? size : undefined;
}

function okValues(values: unknown): Values {
  if (values == null) return {};
  if (!isRecord(values)) throw new PlainError("Those words can't be used.");
  const valid = Object.entries(values)
    .slice(0, 16)
    .flatMap(([key, value]): [string, string | number][] => {
      if (!/^[a-z][a-z0-9_]{0,15}$/.test(key)) return [];
      if (typeof value === 'string') return [[key, value.slice(0, 200)]];
      return typeof value === 'number' && Number.isFinite(value) ? [[key, value]] : [];
    });
  return Object.fromEntries(valid);
}
