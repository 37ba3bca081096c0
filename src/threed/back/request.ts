import type { Attachment } from '../../ai/core/request.js';
import { jobId } from '../../base/back/jobs.js';
import { amount, fields, list, text } from '../../base/core/read.js';
import type { Rates } from '../core/channels.js';

/** Returns the page's request with every value checked. */
export function readRequest(sent: unknown) {
  const asked = fields(sent);
  const ctx = fields(asked.ctx);
  return {
    id: jobId(asked.jobId) ?? crypto.randomUUID(),
    meshy: asked.meshy === true,
    provider: text(asked.provider),
    model: text(asked.model),
    task: text(asked.task),
    from: asked.from || null,
    built: text(asked.built),
    pieces: asked.pieces === true,
    attachments: list(asked.attachments).map(attachment),
    ctx: {
      agentName: text(ctx.agentName),
      role: text(ctx.role),
      instructions: text(ctx.instructions),
      biz: text(ctx.biz),
      about: text(ctx.about),
    },
    rates: { in: amount(fields(asked.rates).in), out: amount(fields(asked.rates).out) },
    // If the budget isn't a number anymore (NaN), nothing may be spent. Null would mean no limit.
    budget: typeof asked.budget === 'number' ? (Number.isNaN(asked.budget) ? 0 : asked.budget) : null,
    altRates: fields(asked.altRates),
  };
}

/** Returns the prices of an AI model, or null if the page doesn't know them. */
export function ratesOf(value: unknown): Rates | null {
  const { in: input, out } = fields(value);
  const good = [input, out].every(
    (price) => typeof price === 'number' && Number.isFinite(price) && price >= 0,
  );
  return good ? { in: input as number, out: out as number } : null;
}

function attachment(value: unknown): Attachment {
  const { name, mime, data } = fields(value);
  return { name: text(name), mime: text(mime), data: text(data) };
}
