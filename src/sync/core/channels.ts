import { call, event } from '../../base/core/channels.js';
import { fields, number } from '../../base/core/read.js';
import type { Result } from '../../base/core/result.js';
import type { SyncState } from './status.js';

const word = (value: unknown) => (value == null || typeof value === 'object' ? '' : String(value));
const count = (value: unknown) => number(value) || 0;

export const SYNC = {
  status: call<() => SyncState>('sync:status'),
  now: call<() => SyncState>('sync:now'),
  restart: call<() => true>('sync:restart'),
  code: call<() => Result<{ code: string }>>('sync:code'),
  startOver: call<() => Result>('sync:start-over'),
  set: call<(on: boolean) => Result>('sync:set', (on) => [on === true]),
  join: call<(code: string) => Result>('sync:join', (code) => [word(code)]),
  mass: call<(choice: string) => Result>('sync:mass', (choice) => [word(choice)]),
  officeReady: call<(id: number, ready: boolean) => 'applied' | 'stale' | 'busy' | 'gone'>(
    'sync:office-ready',
    (id, ready) => [count(id), ready === true],
  ),
  onStatus: event<SyncState>('sync:status'),
  /** Sync wants to replace the office that the page shows. The page answers with `officeReady`. */
  onOffice: event<{ id: number }>('sync:office', (data) => [{ id: count(fields(data).id) }]),
};
