import { openHost } from '../../desktop/back/api.js';
// Not imported through its api.ts, which would load most of the back end while the browser waits for this module.
// eslint-disable-next-line no-restricted-imports
import { setupPaths } from '../../ms_store/back/paths.js';

export const host = await openHost();

// This has to come first: the Store build keeps its data in another folder, so nothing may be read or logged before.
export const early: unknown[][] = [];
export const place = setupPaths(host, (...parts) => early.push(parts));
