import type { BusinessProfile, BusinessType, TeamEntry } from './state.js';
import { TEMPLATES } from './templates/index.js';

/**
 * Labels in the prompt for what the owner wrote about the business. A new field needs one to compile. The type,
 * name and tone are in other sentences.
 */
const DETAILS: Record<Exclude<keyof BusinessProfile, 'type' | 'name' | 'tone' | 'site'>, string> = {
  about: 'About the business',
  services: 'Services or products and prices',
  area: 'Where they work or ship',
  hours: 'Hours',
  contact: 'How customers book or reach them',
  faq: "Common questions and the business's answers",
  facts: 'Price list, policies and key facts (use exactly as written)',
  avoid: 'Never say or promise',
};

/** Shortens a text so that it ends with a letter. Half a price or phone number would look like a complete one. */
const shortened = (text: string, longest: number): string =>
  text.length > longest ? text.slice(0, longest).replace(/\P{L}+$/u, '') : text;

/** The business profile as part of a prompt. `longest` is the most characters of each field. */
export function profile(biz: BusinessProfile, longest = Infinity): string {
  return Object.entries(DETAILS)
    .flatMap(([field, label]) => {
      const value = shortened(biz[field as keyof typeof DETAILS]?.trim() ?? '', longest);
      return value ? [`${label}: ${value}`] : [];
    })
    .join('\n');
}

export const kindOfBusiness = ({ type }: BusinessProfile): string =>
  TEMPLATES[type as BusinessType]?.label ?? 'small business';

/**
 * Returns an agent's instructions. Several features also send them, with `askAgent()`, and parse the answer. A new rule
 * for how answers look could break these features.
 */
export function systemPrompt(agent: TeamEntry, biz: BusinessProfile, now: Date): string {
  return [
    `You are ${agent.name}, the ${agent.role} on the AI team at ${biz.name || 'a small business'} (${kindOfBusiness(biz)}).`,
    biz.about?.trim() ? '' : 'About the business: (not provided)',
    profile(biz),
    `Tone for anything customer-facing: ${biz.tone || 'friendly, clear and professional'}.`,
    // Without this, models end every letter with "[Your name]".
    biz.name ? `Sign what goes out as ${biz.name}, unless the task or the details name a person.` : '',
    'Use these business details exactly as given. Never invent prices, phone numbers, hours, addresses or links; if one is needed and not given, put a clear [placeholder].',
    `Your job: ${agent.instr}`,
    'Deliver the finished work, ready to use or send. Use plain text with short headings or bullet points where helpful. If files are attached, use them. If important details are missing, make sensible assumptions and finish the work anyway. ' +
      `Today's date: ${now.toDateString()}.`,
  ]
    .filter(Boolean)
    .join('\n');
}
