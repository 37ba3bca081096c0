import { isRecord, type Fields } from '../../base/core/result.js';
import { uid } from '../../base/core/uid.js';
import { isProvider } from '../../ai/core/providers.js';
import { defaults, teamFrom } from './defaults.js';
import { BASE_IDS } from './desks.js';
import { rateFor, ratesAt } from './providers.js';
import { rollUsage } from './spend.js';
import type { InboxItem, OfficeState, Rate, Schedule, TeamEntry } from './state.js';
import { stuKeep } from './secrets.js';
import { TEMPLATES } from './templates/index.js';

/** The saved office made whole: whatever the file holds, a working office comes out. */
export function loadRepair(saved: unknown, now: number): OfficeState {
  if (isRecord(saved))
    try {
      return repair({ ...defaults(now), ...saved }, now);
    } catch {
      // what can't be repaired must not stop the page
    }
  return defaults(now);
}

function repair(office: Fields, now: number): OfficeState {
  const fresh = defaults(now);
  const state = office as unknown as OfficeState;
  state.inbox = records(office.inbox)
    .filter((item) => item.uid)
    .map(repairItem);
  state.schedules = records(office.schedules)
    .filter((s) => typeof s.time === 'string' && s.agent)
    .map((s) => repairSchedule(s, now));
  state.settings = repairSettings(office.settings, fresh.settings);
  state.usage = repairUsage(office.usage, fresh.usage);
  state.team = repairTeam(office.team);
  refreshPrices(state, now);
  refreshTeam(state);
  rollUsage(state, now);
  state.stats = { ...fresh.stats, ...record(office.stats) };
  state.review = { ...fresh.review, ...record(office.review) };
  return state;
}

function repairItem(item: Fields): InboxItem {
  if (isRecord(item.studio) && isRecord(item.studio.params)) item.studio.params = stuKeep(item.studio.params);
  item.uid = String(item.uid);
  item.task = text(item.task);
  item.text = text(item.text);
  item.files = Array.isArray(item.files) ? item.files.map(String) : [];
  if ('turns' in item) item.turns = records(item.turns);
  return item as unknown as InboxItem;
}

function repairSchedule(schedule: Fields, now: number): Schedule {
  if (typeof schedule.uid !== 'string' || !schedule.uid) schedule.uid = `s${now.toString(36)}${uid(6)}`;
  return schedule as unknown as Schedule;
}

function repairSettings(value: unknown, fresh: OfficeState['settings']): OfficeState['settings'] {
  const saved = record(value);
  const rates: Record<string, Rate> = { ...fresh.rates };
  for (const [id, rate] of Object.entries(record(saved.rates)))
    rates[id] = {
      in: money(record(rate).in, rates[id]?.in ?? 0),
      out: money(record(rate).out, rates[id]?.out ?? 0),
    };
  const settings = {
    ...fresh,
    ...saved,
    model: { ...fresh.model, ...record(saved.model) },
    rates,
    budget: money(saved.budget, fresh.budget),
    biz: { type: 'contractor', ...texts(record(saved.biz)) },
  } as OfficeState['settings'];
  if (!isProvider(settings.provider)) settings.provider = 'anthropic';
  if (!Object.hasOwn(TEMPLATES, settings.biz.type)) settings.biz.type = 'contractor';
  return settings;
}

/** A number that isn't one would make every limit test false, and then spending has no limit. */
function repairUsage(value: unknown, fresh: OfficeState['usage']): OfficeState['usage'] {
  const saved = record(value);
  const usage = { ...fresh, ...saved } as OfficeState['usage'];
  for (const key of ['cost', 'inTok', 'outTok'] as const) usage[key] = money(saved[key], 0);
  usage.agents = {};
  for (const [id, cost] of Object.entries(record(saved.agents))) usage.agents[id] = money(cost, 0);
  for (const key of ['rs', 'helper', 'watch'] as const)
    if (key in usage)
      usage[key] = { cost: money(record(saved[key]).cost, 0), n: money(record(saved[key]).n, 0) };
  return usage;
}

function repairTeam(value: unknown): Record<string, TeamEntry> {
  if (!isRecord(value)) return teamFrom('contractor');
  const team: Record<string, TeamEntry> = {};
  for (const [id, entry] of Object.entries(value))
    if (isRecord(entry))
      team[id] = {
        ...(entry as unknown as TeamEntry),
        name: text(entry.name),
        role: text(entry.role),
        instr: text(entry.instr),
        budget: money(entry.budget, 0),
      };
  return team;
}

/** Prices that an earlier version filled in become today's, unless the owner changed them. */
function refreshPrices({ settings: { model, rates } }: OfficeState, now: number): void {
  const was = (id: string, name: string, input: number, output: number) =>
    model[id] === name && rates[id]?.in === input && rates[id].out === output;
  if (was('anthropic', 'claude-sonnet-5-5', 3, 15) || was('anthropic', 'claude-opus-5-5', 5, 25))
    rates.anthropic = rateFor(model.anthropic!)!;
  if (was('gemini', 'gemini-3.8-flash', 0.75, 3.75))
    rates.gemini = rateFor('gemini-3.8-flash', ratesAt(now))!;
}

function refreshTeam(state: OfficeState): void {
  const { type } = state.settings.biz;
  if (BASE_IDS.some((id) => !state.team[id])) state.team = teamFrom(type, state.team);
  if (type !== 'printing3d') return;

  // Before there was a 3D designer, desk 04 followed up on orders and desk 05 only asked for reviews.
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
  return Array.isArray(value) ? value.filter(isRecord) : [];
}

function record(value: unknown): Fields {
  return isRecord(value) ? value : {};
}

function texts(fields: Fields): Fields {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => typeof value === 'string'));
}

function text(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

function money(value: unknown, otherwise: number): number {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) && number >= 0 ? number : otherwise;
}
