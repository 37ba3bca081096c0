import type { SyncView } from '../../core/schedule.js';
import type { SyncState } from '../../../sync/core/status.js';
import { changed } from '../events.js';

/** The latest sync status of this computer. It decides which schedules run here. */
export const syncView: SyncView = { on: false, host: '', settled: false };

function syncSeen(status: SyncState): void {
  const { on, host } = syncView;
  syncView.on = status.on === true;
  syncView.host = status.host ?? '';
  syncView.settled = !!status.last || status.state === 'code' || status.state === 'off';
  if (on !== syncView.on || host !== syncView.host) changed('schedules');
}

plm.sync.onStatus(syncSeen);
plm.sync.status().then(syncSeen, () => {});
