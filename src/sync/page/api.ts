import type { SyncState } from '../core/status.js';

let isShared = false;
const update = ({ on }: SyncState) => void (isShared = on);
plm.sync.onStatus(update);
plm.sync.status().then(update, () => {});

/** Returns `promise`, such as "Kept on this PC only". While sync is on, that isn't true, and it returns `otherwise`. */
export const staysHere = (promise: string, otherwise = ''): string => (isShared ? otherwise : promise);
