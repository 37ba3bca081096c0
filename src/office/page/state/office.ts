import { listed } from '../../../base/core/listed.js';
import { isRecord } from '../../../base/core/result.js';
import { loadRepair } from '../../core/repair.js';
import { moneyLeft, priceOf, rollUsage } from '../../core/spend.js';
import type { OfficeState } from '../../core/state.js';
import { pathsOf, type Here } from '../../../sync/core/portable.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { officeText, prepareText } from './office_text.js';
import { createSaving } from './saving.js';

/** localStorage key of old versions, which had no state file. */
const STORE_KEY = 'pelmora.state.v1';

interface Loaded {
  data: unknown;
  from: 'file' | 'backup' | 'damaged' | 'legacy' | '';
  here?: Here;
}

function loadSaved(): Loaded {
  try {
    const answer = plm.state.load();
    if (isRecord(answer?.data) || answer?.from === 'damaged') return answer;
  } catch {
    // The back end didn't answer: try localStorage.
  }
  try {
    const data: unknown = JSON.parse(localStorage.getItem(STORE_KEY) ?? 'null');
    if (isRecord(data)) return { data, from: 'legacy' };
  } catch {
    // Unreadable: start with an empty office.
  }
  return { data: null, from: '' };
}

const loaded = loadSaved();
const paths = pathsOf(() => loaded.here ?? { places: [], platform: '' });

export const loadedFrom = loaded.from;

const UNSAVED =
  "Pelmora couldn't save your latest changes to disk. Check that your drive has free space. If it keeps happening, use Settings → Save a support report and send it to us.";

/** The whole office. Change it in place and call save(). */
export const S: OfficeState = loadRepair(paths.fromFile(loaded.data), Date.now());

export const saving = createSaving({
  ready: () => prepareText(S, paths),
  text: () => officeText(S, paths),
  write: (text) => plm.state.save(text),
  writeNow: (text) => plm.state.saveNow(text),
  unsaved: (failed) => office.unsaved(failed ? UNSAVED : ''),
  wait: (ms, then) => setTimeout(then, ms),
  cancel: (timer) => clearTimeout(timer),
  sleep: (ms) => new Promise((done) => setTimeout(done, ms)),
});

/** Call this after every change of `S`. */
export const save = saving.save;

window.addEventListener('beforeunload', () => saving.closeSave());
plm.state.onLastSave(() => saving.closeSave());

export function rollMonth(): void {
  const { month } = S.usage;
  rollUsage(S, Date.now());
  if (S.usage.month === month) return;
  save();
  changed('meter');
}

/** US dollars that an agent may still spend this month. */
export function budgetLeft(id: string): number {
  rollMonth();
  return moneyLeft(S, id);
}

/**
 * Price of one AI request in US dollars, at the rates in Settings. If a different `model` answered, its list
 * price is used.
 */
export function cost(
  inTok: number,
  outTok: number,
  searches = 0,
  provider: string = S.settings.provider,
  model = '',
): number {
  return priceOf(S.settings, { inTok, outTok, searches }, provider, model);
}

const REPORT = 'Settings → Save a support report and send it to us so we can help.';

/**
 * At start: tells the owner which saved files couldn't be read, and moves an office from localStorage into the
 * state file.
 */
export async function tellLoaded(): Promise<void> {
  const messages: string[] = [];
  if (loadedFrom === 'backup')
    messages.push(
      "Your last save couldn't be read, so Pelmora opened the backup from a few minutes earlier. The most recent changes may be missing.",
    );
  const others = await plm.state.damaged().catch(() => []);
  if (others.length > 0)
    messages.push(
      `Your ${listed(others)} couldn't be read. What was damaged is kept in the app's data folder; ${REPORT}`,
    );
  if (messages.length > 0) office.note(messages.join(' '), true);
  if (loadedFrom === 'legacy' && (await saving.saveAtOnce())) localStorage.removeItem(STORE_KEY);
}
