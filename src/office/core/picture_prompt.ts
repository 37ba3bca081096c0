import type { AgentJob } from './job.js';
import type { BusinessProfile, TeamEntry } from './state.js';
import { TEMPLATES } from './templates/index.js';

const FOR3D =
  'This picture will be turned into a 3D model: show one whole object, centered, on a plain white background, in soft even light, with nothing cropped off and no text.';

export function picturePrompt(job: AgentJob, agent: TeamEntry, biz: BusinessProfile): string {
  const kind = (TEMPLATES[biz.type]?.label ?? 'small business').toLowerCase();
  return [
    job.task,
    job.for3d && FOR3D,
    agent.instr && `Style notes: ${agent.instr}`,
    biz.name &&
      `Background, only if the request needs it (for example a branded post): the business is ${biz.name}, a ${kind}.`,
  ]
    .filter(Boolean)
    .join('\n\n');
}
