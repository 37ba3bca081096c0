import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fields, list } from '../../src/base/core/read.js';

/** A request to an AI provider, independent of the provider's format. */
export interface Question {
  system: string;
  messages: unknown[];
}

/**
 * The answer file for a task. The first line whose task pattern matches is used; if there is none, the first whose
 * role pattern matches the agent's role.
 */
const ANSWERS: [file: string, task: RegExp, role?: RegExp][] = [
  ['print_help', /3D printing problem/],
  ['market_prices', /What do sellers charge/],
  ['market_buyers', /buyers .*look for/],
  ['shop_trends', /trending on Etsy/],
  ['social_posts', /\bposts?\b|instagram|facebook|caption/i, /social|marketing|content writer|trend/i],
  ['cart_emails', /cart/i, /cart/i],
  ['follow_up', /follow.?up|has not answered|still interested/i, /follow/i],
  ['case_study', /case stud/i, /case stud/i],
  ['home_listing', /\bhome\b.*listing|listing.*(\bhome\b|bedroom|property)/i],
  ['review_request', /\breviews?\b/i, /review/i],
  ['invoice', /invoice|payment reminder|receipt/i, /bookkeep|billing/i],
  ['proposal', /proposal|pitch/i, /proposal|pitch|b2b|outreach/i],
  ['faq', /\bfaq\b|questions shoppers ask/i, /faq/i],
  ['listing', /listing|product description|\btags\b/i, /listing|copywriter|seo/i],
  ['support_replies', /support questions|returns?, damaged/i, /support/i],
  ['price_sheet', /pric(e|ing)|quote template|estimate|worksheet/i, /estimator|offer writer/i],
  [
    'first_reply',
    /reply .*(lead|request|inquir)|new (lead|customer)/i,
    /responder|new business|reception|onboarding/i,
  ],
  ['research', /research|find out|compare|competitors|market/i, /research|scout|analyst|local guide/i],
  ['schedule', /schedule|calendar|plan .*(jobs|visits)/i, /schedul|planner|shipping|coordinator/i],
  ['plan', /priorit|this week|to-?do/i, /chief of staff/i],
  ['email', /\be-?mail\b|\breply\b/i, /email|liaison|account manager/i],
  ['general', /(?:)/],
];

/** Answers for the Business Manager and keyword research, which expect a special format. */
const SHOP_ANSWERS = {
  'Business Manager plan:': 'shop_plan.json',
  'Listing tool (': 'shop_listing.json',
  'Video script tool:': 'video_script.json',
};

/** Returns a finished piece of work that suits the task, as an agent with a real account would. */
export function answerFor(question: Question): string {
  const turns = question.messages.map(fields);
  const system = question.system || textOf(turns.find((turn) => turn.role === 'system')?.content);
  const prompt = textOf(turns.findLast((turn) => turn.role === 'user')?.content);
  // The web research notes after the task mention many topics, which must not affect the choice.
  const task = prompt.split('=== WEB RESEARCH NOTES')[0].trim();
  if (task === 'Reply with OK.') return 'OK';
  if (system.startsWith("You read a small business's website")) return read('profile.json');
  if (system.startsWith('You are the robot helper')) return planFor(task);
  if (system.startsWith('You are an interior designer')) return read('remodel.md');
  if (system.startsWith('You read architectural floor plans')) return read('floorplan.md');
  const product = (/: ([^\n]+)/.exec(task)?.[1] ?? 'gift').replaceAll('"', '');
  for (const [rules, file] of Object.entries(SHOP_ANSWERS))
    if (system.includes(rules)) return read(file).replaceAll('{product}', product);
  const [, agent = 'Your assistant', role = '', biz = 'your business'] =
    /^You are (.+?), the (.+?) on the AI team at (.+?) \(/.exec(system) ?? [];
  const [file] = ANSWERS.find(([, fits]) => fits.test(task) && fits.source !== '(?:)') ??
    ANSWERS.find(([, , fits]) => fits?.test(role)) ?? ['general'];
  const words: Record<string, string> = {
    agent,
    biz: biz === 'a small business' ? 'our business' : biz,
    task: task.split('\n')[0].slice(0, 140),
    today: new Date().toDateString(),
  };
  return read(`${file}.md`).replace(/\{(\w+)\}/g, (all, name: string) => words[name] ?? all);
}

function read(file: string): string {
  return readFileSync(join(import.meta.dirname, 'answers', file), 'utf8').trim();
}

function textOf(content: unknown): string {
  if (typeof content === 'string') return content;
  return list(content)
    .map((part) => fields(part).text)
    .filter((text) => typeof text === 'string')
    .join('\n');
}

/** Returns a plan for the 3D Workshop's robot helper, as JSON. The plan says so if the helper can't do the task. */
function planFor(task: string): string {
  const [wish] = task.split('\n');
  const conn = /magnet/i.test(wish) ? 'magnets' : /peg/i.test(wish) ? 'pegs' : 'none';
  const [, size, unit] = /(\d+) ?(mm|cm|in)/i.exec(wish) ?? [];
  const plan = /cut/i.test(wish)
    ? { steps: [{ op: 'cut', how: /click|here/i.test(wish) ? 'click' : 'half', conn }] }
    : /magnet/i.test(wish)
      ? { steps: [{ op: 'hole', kind: 'magnet', where: /click/i.test(wish) ? 'click' : 'bottom' }] }
      : size
        ? { steps: [{ op: 'scale', dim: 'height', size: { value: Number(size), unit } }, { op: 'drop' }] }
        : /bigger|smaller/i.test(wish)
          ? { ask: 'size' }
          : { cant: { tool: /colou?r|red|blue/i.test(wish) ? 'paint' : 'none' } };
  return JSON.stringify(plan);
}

/** Estimates how many tokens a provider would count. */
export function tokens(value: unknown): number {
  // A picture costs tokens by its size in pixels, not by its bytes.
  const words = JSON.stringify(value).replace(/[\w+/]{2000,}=*/g, 'x'.repeat(4000));
  return Math.ceil(words.length / 4);
}

/** The tokens that a model uses for thinking. They count toward the limit of the answer. */
const THOUGHTS = 1250;

/** Cuts off the answer at the token limit. `little` means that the request asks for little thinking. */
export function withinLimit(text: string, limit: unknown, little = false) {
  const thoughts = little ? 300 : THOUGHTS;
  const room = Math.max(0, Number(limit ?? Infinity) - thoughts);
  const cut = tokens(text) > room;
  const answer = cut ? text.slice(0, 4 * room) : text;
  return { text: answer, cut, outTok: thoughts + tokens(answer) };
}
