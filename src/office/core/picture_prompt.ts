import type { AgentJob } from './job.js';
import type { BusinessProfile, TeamEntry } from './state.js';
import { TEMPLATES } from './templates/index.js';

const FOR3D =
  'This picture will be turned into a 3D model: show one whole object, centered, on a plain white background, in soft even light, with nothing cropped off and no text.';

const LONGEST_ABOUT = 600;

export function picturePrompt(job: AgentJob, agent: TeamEntry, biz: BusinessProfile): string {
  const about = [biz.about, biz.services, biz.facts].filter((one) => one?.trim()).join('\n');
  const kind = (TEMPLATES[biz.type]?.label ?? 'small business').toLowerCase();
  return [
    job.task,
    job.for3d && FOR3D,
    agent.instr && `Style notes: ${agent.instr}`,
    (biz.name || about) &&
      `Background, only if the request needs it (for example a branded post or "our mugs"): the business is ${biz.name || 'unnamed'}, a ${kind}. ${about.slice(0, LONGEST_ABOUT)}`.trim(),
    'Show no work, person or result as real that no attached photo shows.',
  ]
    .filter(Boolean)
    .join('\n\n');
}
