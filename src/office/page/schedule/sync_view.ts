import type { SyncView } from '../../core/schedule.js';
import type { SyncStatus } from '../../../shell/core/plm_types.js';
import { changed } from '../events.js';

/** What sync last said about this computer: which schedules run here depends on it. */
export const syncView: SyncView = { on: false, host: '', settled: false };

function syncSeen(status: SyncStatus): void {
  const { on } = syncView;
  syncView.on = status.on === true;
  syncView.host = status.host ?? '';
  syncView.settled = !!status.last || status.state === 'code' || status.state === 'off';
  if (on !== syncView.on) changed('schedules');
}

plm.sync.onStatus(syncSeen);
plm.sync.status().then(syncSeen, () => {});
