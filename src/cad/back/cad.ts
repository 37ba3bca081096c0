import { statSync } from 'node:fs';
import { basename } from 'node:path';
import { answerSafely, type ModuleContext } from '../../base/back/context.js';
import { freeFile } from '../../base/back/free_file.js';
import { isPaper } from '../../base/core/paper.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields, list, text } from '../../base/core/read.js';
import {
  outDir,
  MadeFiles,
  modelNow,
  onModel,
  partIdOf,
  partIds,
  plainName,
  type ModelNow,
} from '../../editor/back/api.js';
import { Refusal, type EngineCommand, type EngineReply } from '../../engine/back/api.js';
import type { CadCalls, Drawing } from '../core/channels.js';

const SORRY = "The 3D engine couldn't do that. Try again.";

type Context = Pick<ModuleContext, 'handle' | 'edits' | 'inModels' | 'shell' | 'log'>;

export function register(ctx: Context): void {
  const made = new MadeFiles(ctx, 50, {
    gone: 'That drawing is no longer there.',
    noProgram: 'No program to open PDF files was found. Show it in its folder instead.',
  });

  answerSafely<CadCalls>(ctx, 'cad', {
    async drawing(sid, base, ops, options) {
      const model = modelNow(ctx, sid, base, ops);
      const { sheet, title: given, ids } = fields(options);
      const title = typeof given === 'string' ? given.replace(/[\0-\x1f]/g, ' ').slice(0, 60) : 'Drawing';
      const path = freeFile(outDir(ctx, model, ''), `${plainName(title, 'Drawing')} drawing`, '.pdf');
      const size = isPaper(sheet) ? sheet : 'A4';
      const cmd = { cmd: 'cad_drawing', path, ids: partIds(ids), title, sheet: size };
      const reply = await runAt(model, cmd, 180_000);
      if ((statSync(path, { throwIfNoEntry: false })?.size ?? 0) < 200)
        throw new PlainError("The drawing couldn't be made. Try again.");
      return {
        ok: true,
        token: made.add(path),
        name: basename(path),
        pages: Number(reply.pages) || 1,
        list: rows(reply.list, ['name', 'kind', 'size', 'qty']) as Drawing['list'],
        buy: rows(reply.buy, ['name', 'qty']) as Drawing['buy'],
      };
    },
    async check(sid, base, ops, part) {
      const model = modelNow(ctx, sid, base, ops);
      const id = partIdOf(part);
      if (!id) throw new PlainError('Pick the joint first.');
      const reply = await runAt(model, { cmd: 'cad_check', part: id }, 120_000);
      return {
        ok: true,
        kind: text(reply.kind),
        free: reply.free === true,
        at: finite(reply.at),
        text: text(reply.text).slice(0, 200),
        strain_pct: finite(reply.strain_pct),
        max_pct: finite(reply.max_pct),
        safe: reply.safe === true,
      };
    },
    open: (token) => made.open(token),
    show: (token) => made.show(token),
  });
}

function runAt(model: ModelNow, cmd: EngineCommand, ms: number): Promise<EngineReply> {
  return onModel(model, async () => {
    const reply = await model.session.ask(cmd, ms);
    if (!reply.ok) throw new Refusal(reply, SORRY);
    return reply;
  });
}

const finite = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : null);

function rows(given: unknown, names: readonly string[]): Record<string, string | number>[] {
  return list(given)
    .slice(0, 200)
    .map((row) =>
      Object.fromEntries(
        names.map((name) => {
          const value = fields(row)[name];
          return [name, typeof value === 'number' ? value : String(value ?? '').slice(0, 120)];
        }),
      ),
    );
}
