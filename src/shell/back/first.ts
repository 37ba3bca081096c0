import { openHost } from '../../desktop/back/api.js';
// Its api would bring along most of the back end, and the browser waits for this.
// eslint-disable-next-line no-restricted-imports
import { setupPaths } from '../../ms_store/back/paths.js';

export const host = await openHost();

// First of all: the Store build keeps its data elsewhere, so nothing may be read or logged before.
export const early: unknown[][] = [];
export const place = setupPaths(host, (...parts) => early.push(parts));
