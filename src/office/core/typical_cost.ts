import { GEM_DEFAULT, GEM_LITES } from '../../ai/core/gemini.js';
import type { Attachment } from '../../ai/core/request.js';
import { BUILDS_3D, DRAW_KEYS, SEARCHES, type ProviderId } from '../../ai/core/providers.js';
import { money } from '../../base/core/money.js';
import { TRIPO_PRICE } from '../../threed/core/tripo_price.js';
import { PROV } from './providers.js';
import { priceOf, type Tokens } from './spend.js';
import type { OfficeSettings, TeamEntry } from './state.js';

const WEB_TASK: [Tokens, Tokens] = [
  { inTok: 15_000, outTok: 2_000, searches: 2 },
  { inTok: 35_000, outTok: 3_500, searches: 5 },
];
const PLAIN_TASK: [Tokens, Tokens] = [
  { inTok: 1_500, outTok: 400 },
  { inTok: 4_000, outTok: 1_500 },
];
const MODEL_3D: [Tokens, Tokens] = [
  { inTok: 120_000, outTok: 12_000 },
  { inTok: 420_000, outTok: 40_000 },
];

/** What a text task usually costs, such as "about 1–3¢". */
export function typicalCost(settings: OfficeSettings, web: boolean, provider: ProviderId): string {
  const [low, high] = (web && PROV[provider].web ? WEB_TASK : PLAIN_TASK).map((used) =>
    priceOf(settings, used, provider),
  ) as [number, number];
  return high < 0.01 ? 'under 1¢' : `about ${range(low, high)}`;
}

/** Lowest usual cost of a text task, in US dollars. */
export function leastCost(settings: OfficeSettings, web: boolean, provider: ProviderId): number {
  return priceOf(settings, (web && PROV[provider].web ? WEB_TASK : PLAIN_TASK)[0], provider);
}

/** What reading these files adds to a task's cost, in US dollars. */
export function filesCost(
  settings: OfficeSettings,
  files: readonly Pick<Attachment, 'tokens'>[],
  provider: ProviderId,
): number {
  const seen = PROV[provider].img ?? 0;
  const inTok = files.reduce((sum, { tokens = seen }) => sum + tokens, 0);
  return priceOf(settings, { inTok, outTok: 0 }, provider);
}

function costs3d(settings: OfficeSettings, provider: ProviderId): [number, number] {
  // The 3D designer never uses Flash-Lite. The price of the model that replaces it counts.
  const stronger =
    provider === 'gemini' && GEM_LITES.includes(settings.model.gemini ?? '') ? GEM_DEFAULT : '';
  return MODEL_3D.map((used) => priceOf(settings, used, provider, stronger)) as [number, number];
}

export const typical3d = (settings: OfficeSettings, provider: ProviderId): string =>
  `about ${range(...costs3d(settings, provider))}`;

/** A change of a 3D model costs about this fraction of a new one. */
const CHANGE = 0.25;

export function typicalChange(settings: OfficeSettings, provider: ProviderId): string {
  const [low, high] = costs3d(settings, provider);
  return `about ${range(low * CHANGE, high * CHANGE)}`;
}

/**
 * Lowest usual cost of a 3D build or change, in US dollars. It isn't started with less money left, because it
 * would stop halfway.
 */
export const least3d = (settings: OfficeSettings, provider: ProviderId, change: boolean): number =>
  costs3d(settings, provider)[0] * (change ? CHANGE : 1);

function range(low: number, high: number): string {
  const [from, to] = [money(low), money(high)];
  if (from === to) return from;
  return `${to.endsWith('¢') ? from.replace('¢', '') : from}–${to}`;
}

/** The line under an agent's role that says what a job usually costs. */
export function costNote(
  settings: OfficeSettings,
  agent: TeamEntry,
  provider: ProviderId,
  keys: Partial<Record<string, boolean>>,
): string {
  const { label, t3d, web, draws } = PROV[provider];
  if (agent.img) {
    if (!draws || !keys[provider])
      return `Makes pictures with your ${DRAW_KEYS} key. Add one of those keys in Settings.`;
    const { square, portrait } = draws.price;
    const more = portrait === square ? '' : ` square, ${money(portrait)} tall or wide`;
    return `Typical cost per picture on ${label}: about ${money(square)}${more}. ${draws.note}`;
  }
  if (agent.t3d)
    return t3d
      ? `Typical cost per model on ${label}: ${typical3d(settings, provider)}, plus about ${TRIPO_PRICE} per lifelike sculpted part if you add the optional Tripo key in Settings. Big, detailed models cost more.`
      : `The 3D designer needs ${BUILDS_3D}. Pick one of those under Runs on.`;
  const typical = `Typical cost per task on ${label}: ${typicalCost(settings, agent.web, provider)}.`;
  if (!agent.web) return `${typical} Big files or very long answers cost a little more.`;
  return web
    ? `${typical} This agent researches the web, which costs more because it reads whole pages. Big files add to it.`
    : `${typical} ${label} can't search the web, so this agent works from what it knows. Pick ${SEARCHES} to let it research.`;
}
