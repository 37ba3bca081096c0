import type { Caller, Wire } from '../host.js';

type Handler = (from: Caller, ...args: Wire[]) => Wire;

/** The channels of the back end. A handler returns a result; a listener only receives the message. */
export class Channels {
  readonly #handlers = new Map<string, Handler>();
  readonly #listeners = new Map<string, Handler[]>();

  handle(channel: string, f: Handler): void {
    if (this.#handlers.has(channel)) throw new Error(`"${channel}" is already answered.`);
    this.#handlers.set(channel, f);
  }

  listen(channel: string, f: Handler): void {
    this.#listeners.set(channel, [...(this.#listeners.get(channel) ?? []), f]);
  }

  async answer(channel: string, from: Caller, args: Wire[]): Promise<Wire> {
    const f = this.#handlers.get(channel);
    if (!f) throw new Error(`Nothing answers "${channel}".`);
    return f(from, ...args);
  }

  hear(channel: string, from: Caller, args: Wire[]): void {
    for (const f of this.#listeners.get(channel) ?? []) f(from, ...args);
  }
}
