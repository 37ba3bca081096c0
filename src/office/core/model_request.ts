import { MODELS, rateFor, rateOf } from './providers.js';
import type { AgentJob } from './job.js';
import type { OfficeSettings, Rate, TeamEntry } from './state.js';
import type { ProviderId } from '../../ai/core/providers.js';

export function modelRequest(
  jobId: string,
  job: AgentJob,
  agent: TeamEntry,
  settings: OfficeSettings,
  provider: ProviderId,
  budget: number,
) {
  const { biz } = settings;
  return {
    jobId,
    provider,
    model: settings.model[provider] ?? '',
    task: job.task,
    from: job.from,
    built: job.built,
    meshy: job.meshy === true,
    pieces: job.pieces === true,
    attachments: job.files.map(({ name, mime, data }) => ({ name, mime, data })),
    ctx: {
      agentName: agent.name,
      // If the agent isn't a 3D designer, their role and instructions are about other work and would mislead
      // the AI.
      role: agent.t3d ? agent.role : '',
      instructions: agent.t3d ? agent.instr : '',
      biz: biz.name ?? '',
      about: [
        biz.about,
        biz.services && `Products/services: ${biz.services}`,
        // For requests like a sign "with our phone number and hours".
        biz.contact && `How customers reach them: ${biz.contact}`,
        biz.hours && `Hours: ${biz.hours}`,
      ]
        .filter(Boolean)
        .join('\n'),
    },
    rates: rateOf(settings, provider),
    budget,
    // Prices of the provider's other AI models, in case one of them answers instead.
    altRates: listedRates(provider),
  };
}

function listedRates(provider: ProviderId): Record<string, Rate> {
  const rates: Record<string, Rate> = {};
  for (const model of MODELS[provider]) {
    const rate = rateFor(model);
    if (rate) rates[model] = rate;
  }
  return rates;
}
