import type { AgentJob } from './job.js';
import { kindOfBusiness, profile } from './prompt.js';
import type { BusinessProfile, TeamEntry } from './state.js';

const FOR3D =
  'This picture will be turned into a 3D model: show one whole object, centered, on a plain white background, in soft even light, with nothing cropped off and no text.';

const CHANGES =
  'The first attached picture is the one to change. The others are what it was made from: use them only for what the change asks.';

/**
 * Most characters of each text about the business. This has room for a phone number, prices and hours, but not
 * for a whole price list.
 */
const LONGEST_DETAIL = 600;

export function picturePrompt(job: AgentJob, agent: TeamEntry, biz: BusinessProfile): string {
  const details = profile(biz, LONGEST_DETAIL);
  return [
    job.task,
    job.changes && job.files.length > 0 && CHANGES,
    job.for3d && FOR3D,
    agent.instr && `Style notes: ${agent.instr}`,
    (biz.name || details) &&
      `Background, only if the request needs it (for example a branded post, "our mugs" or "our phone number"): the business is ${biz.name || 'unnamed'}, a ${kindOfBusiness(biz).toLowerCase()}. Write its details exactly as given here, and never make up a phone number, price, address or date.\n${details}`.trim(),
    'Show no work, person or result as real that no attached photo shows.',
    // Otherwise, asking for two versions of a flyer gives one picture with two halves.
    'This is one picture: of several versions that are asked for, show only the first.',
  ]
    .filter(Boolean)
    .join('\n\n');
}

const SEVERAL =
  /(?<!\b(?:both|have|my|our|the|these|those|with) )\b(?:two|three|four|five|six|[2-9]|several|some|a few)(?: [\w-]+){0,2} (?:ideas|versions|variations|options|drafts|concepts|(?:pictures|images) (?:of|for|with))\b/i;

/** A hint below the picture if the task asked for several. */
export const oneOfSeveral = (task: string): string =>
  SEVERAL.test(task)
    ? 'Each task makes one picture. For another one, click "Send back" and say what should be different.'
    : '';
