import { ARTIST } from '../core/desks.js';
import { $ } from '../../base/page/dom.js';
import { office } from './actions.js';
import { renderActive } from './assign/active.js';
import { changed } from './events.js';
import { track } from './frame/notices.js';
import { neighbours } from './neighbours.js';
import { enableHire, loadPictures } from './room/agents.js';
import { startRoom } from './room/room.js';
import { tellUnfinished } from './runner/unfinished.js';
import { tellLost } from './setup/lost.js';
import { askThenOffer, wasAsking } from './setup/starter.js';
import { checkSchedules } from './schedule/check.js';
import { tellRestored } from './schedule/restored.js';
import { savedKeys, refreshKeys } from './state/keys.js';
import { loadedFrom, rollMonth, S, save, tellLoaded } from './state/office.js';

const REVIEW_MS = 8_000;
const SCHEDULES_MS = 30_000;
const ACTIVE_MS = 3_000;

/**
 * Draws the office, then goes through the start-up questions one by one, then starts the timers. No schedule
 * runs while the first-run setup is open.
 */
export async function boot(): Promise<void> {
  await loadPictures();
  const info = await plm.app.info().catch(() => null);
  if (info) $('#version').textContent = `v${info.version}`;
  changed('brand', 'agents', 'inbox', 'active', 'meter', 'schedules');
  startRoom();
  if (info?.store && (await office.storeFirstRun?.())) return;

  if (enableHire(ARTIST)) changed('inbox');
  await tellUnfinished();
  await refreshKeys().catch(() => {});
  changed('keys');

  const fresh = !S.settings.setupDone;
  if (loadedFrom === 'damaged') await tellLost();
  if (fresh) await office.openSetup();
  else if (!savedKeys[S.settings.provider])
    await office.openSettings({ hint: 'Add an AI key, so that your agents can work.' });
  else if (wasAsking()) await askThenOffer();
  void neighbours.workshop?.offerUnsaved?.();
  neighbours.guide?.maybeOffer?.(fresh);

  countOpening();
  void tellLoaded();
  setTimeout(() => office.checkReview(), REVIEW_MS);
  checkSchedules();
  tellRestored();
  setInterval(checkSchedules, SCHEDULES_MS);
  // Otherwise an office that stays open overnight would show last month's spending until the next job.
  setInterval(rollMonth, SCHEDULES_MS);
  plm.phone.ready().catch(() => {});
  setInterval(renderActive, ACTIVE_MS);
}

/** At most once a day, by the UTC calendar. */
function countOpening(): void {
  const today = new Date().toISOString().slice(0, 10);
  if (S.stats.lastOpen === today) return;
  S.stats.lastOpen = today;
  save();
  track('open');
}
