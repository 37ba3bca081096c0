import type { Caller, Wire } from '../host.js';

type Handler = (from: Caller, ...args: Wire[]) => Wire;

/** The channels that the back end answers. */
export class Channels {
  readonly #answered = new Map<string, Handler>();
  readonly #heard = new Map<string, Handler[]>();

  handle(channel: string, f: Handler): void {
    if (this.#answered.has(channel)) throw new Error(`"${channel}" is already answered.`);
    this.#answered.set(channel, f);
  }

  listen(channel: string, f: Handler): void {
    this.#heard.set(channel, [...(this.#heard.get(channel) ?? []), f]);
  }

  async answer(channel: string, from: Caller, args: Wire[]): Promise<Wire> {
    const f = this.#answered.get(channel);
    if (!f) throw new Error(`Nothing answers "${channel}".`);
    return f(from, ...args);
  }

  hear(channel: string, from: Caller, args: Wire[]): void {
    for (const f of this.#heard.get(channel) ?? []) f(from, ...args);
  }
}
