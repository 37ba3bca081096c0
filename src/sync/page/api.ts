import type { SyncState } from '../core/status.js';

let isShared = false;
const hear = ({ on }: SyncState) => void (isShared = on);
plm.sync.onStatus(hear);
plm.sync.status().then(hear, () => {});

/** A promise that something stays on this computer. Where sync takes it to the owner's others, `otherwise` is what holds. */
export const staysHere = (promise: string, otherwise = ''): string => (isShared ? otherwise : promise);
