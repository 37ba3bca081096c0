import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { uid } from '../../base/core/uid.js';
import { isProvider } from '../../ai/core/providers.js';
import { defaults, teamFrom, TERMS } from './defaults.js';
import { BASE_IDS } from './desks.js';
import { MODELS, rateFor, rateOf, ratesAt } from './providers.js';
import { rollUsage } from './spend.js';
import type { BusinessType, InboxItem, OfficeState, Rate, Schedule, TeamEntry } from './state.js';
import { stuKeep } from './secrets.js';
import { TEMPLATES, typeOf } from './templates/index.js';

/** Deepest nesting of objects that is kept. Real offices are far less deep. */
const DEEPEST = 50;

/** Makes a working office of whatever the file contains, and keeps everything that can be read. */
export function loadRepair(saved: unknown, now: number): OfficeState {
  dropUnreadable(saved, 0);
  return repair({ ...defaults(now), ...fields(saved) }, now);
}

/**
 * Removes members that would throw errors later. An object with its own `toString` can't be converted to text
 * or a number, and endless nesting can't be saved.
 */
function dropUnreadable(value: unknown, depth: number): void {
  if (typeof value !== 'object' || value === null) return;
  for (const [key, part] of Object.entries(value))
    if (key === 'toString' || depth > DEEPEST) Reflect.deleteProperty(value, key);
    else dropUnreadable(part, depth + 1);
}

function repair(office: Fields, now: number): OfficeState {
  const fresh = defaults(now);
  const state = office as unknown as OfficeState;
  state.inbox = records(office.inbox)
    .filter((item) => item.uid && isName(item.uid))
    .map(repairItem);
  state.schedules = records(office.schedules)
    .filter((s) => typeof s.time === 'string' && s.agent)
    .map((s) => repairSchedule(s, now));
  state.settings = repairSettings(office.settings, fresh.settings);
  state.usage = repairUsage(office.usage, fresh.usage);
  state.otherMonths = records(office.otherMonths).map((one) => repairUsage(one, fresh.usage));
  state.team = repairTeam(office.team, typeOf(state.settings.biz));
  refreshPrices(state, now);
  refreshTeam(state);
  refreshDesks(state);
  rollUsage(state, now);
  state.stats = { ...fresh.stats, ...fields(office.stats) };
  state.stats.delivered = amount(state.stats.delivered, 0);
  state.review = { ...fresh.review, ...fields(office.review) };
  state.settled = list(office.settled).map(text);
  return state;
}

function repairItem(item: Fields): InboxItem {
  if (isRecord(item.studio) && isRecord(item.studio.params)) item.studio.params = stuKeep(item.studio.params);
  item.uid = String(item.uid);
  item.task = text(item.task);
  item.text = text(item.text);
  item.files = list(item.files).filter(isName).map(String);
  for (const key of ['turns', 'sources', 'pics']) if (key in item) item[key] = records(item[key]);
  if ('out' in item)
    item.out = isRecord(item.out) ? { ...item.out, files: outFiles(item.out.files) } : undefined;
  if ('model' in item)
    item.model = isRecord(item.model) ? { ...item.model, size: sizeOf(item.model.size) } : undefined;
  if ('from' in item) item.from = fields(item.from);
  for (const key of ['id', 'first', 'rsNote']) if (key in item) item[key] = text(item[key]);
  for (const key of ['cost', 'inTok', 'outTok']) if (key in item) item[key] = amount(item[key], 0);
  return item as unknown as InboxItem;
}

function outFiles(value: unknown): Fields[] {
  return records(value).map((file) => ({ ...file, path: text(file.path), label: text(file.label) }));
}

function sizeOf(value: unknown): number[] | null {
  return list(value).length === 3 && list(value).every(Number.isFinite) ? (value as number[]) : null;
}

function repairSchedule(schedule: Fields, now: number): Schedule {
  if (typeof schedule.uid !== 'string' || !schedule.uid) schedule.uid = `s${now.toString(36)}${uid(6)}`;
  schedule.task = text(schedule.task);
  schedule.created = amount(schedule.created, now);
  schedule.lastRun = amount(schedule.lastRun, 0);
  if ('ranOn' in schedule) schedule.ranOn = text(schedule.ranOn);
  if ('ranBefore' in schedule) schedule.ranBefore = list(schedule.ranBefore).map(text);
  return schedule as unknown as Schedule;
}

/**
 * Replaces values that don't have the type of their default. A monthly limit that isn't a number would mean no
 * limit. Members without a default are kept as they are.
 */
function likeDefaults(saved: Fields, fresh: object): Fields {
  const read = (value: unknown, otherwise: unknown) => {
    if (typeof otherwise === 'number') return amount(value, otherwise);
    return typeof value === typeof otherwise ? value : otherwise;
  };
  const known = Object.entries(fresh).map(([key, otherwise]) => [key, read(saved[key], otherwise)]);
  return { ...saved, ...Object.fromEntries(known) };
}

/** The settings' names in offices that are already saved. When you rename a setting, keep its old name here. */
type Saved =
  | 'biz'
  | 'boss'
  | 'budget'
  | 'guide'
  | 'listed'
  | 'model'
  | 'notify'
  | 'provider'
  | 'rates'
  | 'setupDone'
  | 'share'
  | 'typePicked';
/**
 * Old names of settings, with their new names. A renamed setting needs a line here to compile. Otherwise owners
 * would lose its value, such as their monthly limit.
 */
const NAMES: Record<Exclude<Saved, keyof OfficeState['settings']>, keyof OfficeState['settings']> = {};

export const renamed = (saved: Fields, names: Record<string, string> = NAMES): Fields => ({
  ...Object.fromEntries(
    Object.entries(names).flatMap(([old, now]) => (old in saved ? [[now, saved[old]]] : [])),
  ),
  ...saved,
});

function repairSettings(value: unknown, fresh: OfficeState['settings']): OfficeState['settings'] {
  const saved = renamed(fields(value));
  const rates: Record<string, Rate> = { ...fresh.rates };
  for (const [id, rate] of Object.entries(fields(saved.rates)))
    rates[id] = {
      in: amount(fields(rate).in, rates[id]?.in ?? 0),
      out: amount(fields(rate).out, rates[id]?.out ?? 0),
    };
  const settings = {
    ...likeDefaults(saved, fresh),
    model: { ...fresh.model, ...texts(fields(saved.model)) },
    rates,
    listed: isRecord(saved.listed) ? saved.listed : FILLED_IN,
    biz: { ...fresh.biz, ...texts(fields(saved.biz)) },
  } as OfficeState['settings'];
  if (!isProvider(settings.provider)) settings.provider = 'anthropic';
  return settings;
}

/** If a cost weren't a number, every check of the limit would be false, and spending would have no limit. */
function repairUsage(value: unknown, fresh: OfficeState['usage']): OfficeState['usage'] {
  const saved = fields(value);
  const usage = { ...fresh, ...saved } as OfficeState['usage'];
  usage.month = text(saved.month) || fresh.month;
  for (const key of ['cost', 'inTok', 'outTok'] as const) usage[key] = amount(saved[key], 0);
  usage.agents = {};
  for (const [id, cost] of Object.entries(fields(saved.agents))) usage.agents[id] = amount(cost, 0);
  for (const key of ['rs', 'helper', 'watch'] as const)
    if (key in usage)
      usage[key] = { cost: amount(fields(saved[key]).cost, 0), n: amount(fields(saved[key]).n, 0) };
  return usage;
}

function repairTeam(value: unknown, type: BusinessType): Record<string, TeamEntry> {
  if (!isRecord(value)) return teamFrom('contractor');
  const desks = teamFrom(type);
  const team: Record<string, TeamEntry> = {};
  for (const [id, entry] of Object.entries(value))
    if (isRecord(entry))
      team[id] = {
        ...(likeDefaults(entry, TERMS) as unknown as TeamEntry),
        name: text(entry.name),
        role: text(entry.role),
        instr: text(entry.instr),
      };
    // Refill only the damaged desk. If it were missing, refreshTeam() would reset all desks.
    else if (BASE_IDS.includes(id)) team[id] = desks[id]!;
  return team;
}

/** List prices that earlier versions put into `rates`. Those versions didn't save `listed`. */
const FILLED_IN: OfficeState['settings']['listed'] = {
  'claude-sonnet-5-5': [3, 15],
  'claude-opus-5-5': [5, 25],
  'gemini-3.8-flash': [0.75, 3.75],
};

/**
 * Updates all prices to the current list, except those that the owner has changed. The monthly limit is checked
 * with these prices.
 */
function refreshPrices({ settings }: OfficeState, now: number): void {
  const { model, rates } = settings;
  // This model was the default until it was retired in December 2026.
  if (model.openai === 'gpt-5-mini' && rates.openai?.in === 0.25 && rates.openai.out === 2) {
    model.openai = MODELS.openai[0]!;
    rates.openai = rateFor(model.openai, now)!;
  }
  for (const id of Object.keys(rates)) rates[id] = rateOf(settings, id, '', now);
  settings.listed = ratesAt(now);
}

/**
 * Updates the agents to the current template, except where the owner has changed them. This way, better
 * instructions reach every office.
 */
function refreshDesks({ settings, team }: OfficeState): void {
  const { agents } = TEMPLATES[typeOf(settings.biz)];
  for (const [id, [role, instr]] of Object.entries(agents)) {
    const agent = team[id]!;
    const [oldRole, oldInstr] = list(fields(settings.desks)[id]);
    if (agent.name === oldRole) agent.name = role;
    if (agent.role === oldRole) agent.role = role;
    if (agent.instr === oldInstr) agent.instr = instr;
  }
  settings.desks = agents;
}

function refreshTeam(state: OfficeState): void {
  const type = typeOf(state.settings.biz);
  if (BASE_IDS.some((id) => !state.team[id])) state.team = teamFrom(type, state.team);
  if (type !== 'printing3d') return;

  // Old offices don't have a 3D designer: desk 04 followed up on orders, and desk 05 only asked for reviews.
  const untouched = (id: string, role: string) =>
    state.team[id]?.role === role && state.team[id].name === role;
  if (!untouched('04', 'Order Follow-Up') || !text(state.team['04']?.instr).startsWith('Follow up on quotes'))
    return;
  const renew = (id: string) => {
    const [role, instr, , t3d] = TEMPLATES.printing3d.agents[id]!;
    Object.assign(state.team[id]!, { name: role, role, instr, t3d });
  };
  renew('04');
  if (untouched('05', 'Reviews')) renew('05');
}

function records(value: unknown): Fields[] {
  return list(value).filter(isRecord);
}

function isName(value: unknown): boolean {
  return typeof value === 'string' || typeof value === 'number';
}

function texts(of: Fields): Fields {
  return Object.fromEntries(Object.entries(of).filter(([, value]) => typeof value === 'string'));
}

function amount(value: unknown, otherwise: number): number {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) && number >= 0 ? number : otherwise;
}
