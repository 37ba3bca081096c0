/**
 * The calls of one feature module, declared once in its core/channels.ts as an interface of plain methods:
 *
 *     export interface MoneyCalls { summary(): Result<{ items: Item[] }>; remove(id: string): Result }
 *
 * The method's name is the last piece of the channel's name: `z48:money:summary`.
 */
export type Method = (...args: never[]) => unknown;
export type Calls<T> = { [K in keyof T]: Method };

/** The same methods as the page calls them. */
export type Remote<T> = {
  [K in keyof T]: T[K] extends (...args: infer A) => infer R ? (...args: A) => Promise<Awaited<R>> : never;
};

/** The same methods as the back end answers them: whatever the page sends has to be cleaned first. */
export type Handlers<T> = {
  [K in keyof T]: T[K] extends (...args: infer A) => infer R
    ? (...args: { [I in keyof A]: unknown }) => R | Promise<Awaited<R>>
    : never;
};

export const Z48_CHANNEL = /^z48:[a-z0-9]{2,16}:[a-z0-9_]{1,40}$/;
