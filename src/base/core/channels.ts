/**
 * How a feature declares its calls and events between the page and the back end. Each is declared once, in the
 * feature's core/channels.ts. Both sides take their types from it, so a renamed or misspelled call doesn't compile.
 *
 * 1. Members of the page global `plm`, listed in shell/core/plm.ts:
 *
 *     export const SYNC = { now: call<() => SyncState>('sync:now'), onStatus: event<SyncState>('sync:status') };
 *
 *    The page calls `plm.sync.now()`, the back end answers with `answerPage(ctx, SYNC, {...})` and sends with
 *    `ctx.toWin(SYNC.onStatus, status)`.
 *
 * 2. The calls of a feature module, as an interface of plain methods, and its events:
 *
 *     export interface LampCalls { turn(on: boolean): Result }
 *     export const LAMP_TURNED = event<{ on: boolean }>('z48:lamp:turned');
 *
 *    The method's name is the last piece of the channel's name: `z48:lamp:turn`. The page has
 *    `calls<LampCalls>('lamp')` and `on(LAMP_TURNED, ...)`, the back end `answerSafely<LampCalls>(ctx, 'lamp', {...})`.
 */
export interface CallMember<F> {
  readonly kind: 'call';
  readonly channel: string;
  readonly clean?: (...args: unknown[]) => unknown[];
  readonly type?: F;
}
export interface SyncMember<F> {
  readonly kind: 'sync';
  readonly channel: string;
  readonly type?: F;
}
export interface EventMember<D> {
  readonly kind: 'event';
  readonly channel: string;
  readonly clean?: (data: unknown) => unknown[];
  readonly type?: (data: D) => void;
}

/** `clean` turns the arguments that the page gave into those that are sent. */
export function call<F>(channel: string, clean?: (...args: unknown[]) => unknown[]): CallMember<F> {
  return { kind: 'call', channel, clean };
}
/** Declares a call that freezes the page until the back end has answered. */
export function sync<F>(channel: string): SyncMember<F> {
  return { kind: 'sync', channel };
}
export function event<D>(channel: string, clean?: (data: unknown) => unknown[]): EventMember<D> {
  return { kind: 'event', channel, clean };
}

/** The data that is sent with an event: none for an `event<void>`. */
export type Sent<D> = [D] extends [void] ? [] : [data: D];

/**
 * A call's handler in the back end. Its arguments are `unknown`, because whatever the page sends has to be checked
 * first.
 */
type Handler<F> = F extends (...args: infer A) => infer R
  ? (...args: { [I in keyof A]: unknown }) => R | Promise<Awaited<R>>
  : never;

/** One handler for each call of a group. */
export type PageHandlers<G> = {
  [M in keyof G as G[M] extends CallMember<unknown> ? M : never]: G[M] extends CallMember<infer F>
    ? Handler<F>
    : never;
};

type Method = (...args: never[]) => unknown;
export type Calls<T> = { [K in keyof T]: Method };

/** A module's calls as the page sees them: each returns a promise. */
export type Remote<T> = {
  [K in keyof T]: T[K] extends (...args: infer A) => infer R ? (...args: A) => Promise<Awaited<R>> : never;
};

/** A module's calls as the back end handles them. */
export type Handlers<T> = { [K in keyof T]: Handler<T[K]> };

export const Z48_CHANNEL = /^z48:[a-z0-9]{2,16}:[a-z0-9_]{1,40}$/;
