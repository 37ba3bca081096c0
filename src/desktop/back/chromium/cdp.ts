import type { Readable, Writable } from 'node:stream';

type Params = Record<string, unknown>;
type Listener = (params: never, session: string) => void;

/**
 * A client of Chromium's debugging pipe, which carries JSON messages that each end in a zero byte. `session` names the
 * page that a message belongs to; '' stands for the browser itself.
 */
export class Cdp {
  #out: Writable;
  #next = 1;
  #waiting = new Map<number, { method: string; done(result: never): void; failed(error: Error): void }>();
  #listeners = new Map<string, Listener[]>();
  #open = true;

  constructor(input: Readable, output: Writable, onEnd: () => void) {
    this.#out = output;
    let parts: Buffer[] = [];
    input.on('data', (chunk: Buffer) => {
      let from = 0;
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, from)) {
        parts.push(chunk.subarray(from, end));
        const message = Buffer.concat(parts).toString('utf8');
        parts = [];
        from = end + 1;
        this.#receive(message);
      }
      if (from < chunk.length) parts.push(chunk.subarray(from));
    });
    const end = () => {
      if (!this.#open) return;
      this.#open = false;
      for (const call of this.#waiting.values()) call.failed(new Error(`${call.method}: Chromium has ended`));
      this.#waiting.clear();
      onEnd();
    };
    input.on('close', end).on('error', end);
    output.on('error', end);
  }

  call<T = Params>(method: string, params: Params = {}, session = ''): Promise<T> {
    if (!this.#open) return Promise.reject(new Error(`${method}: Chromium has ended`));
    const id = this.#next++;
    return new Promise<T>((done, failed) => {
      this.#waiting.set(id, { method, done, failed });
      this.#out.write(
        JSON.stringify(session ? { id, method, params, sessionId: session } : { id, method, params }) + '\0',
      );
    });
  }

  /** Sends a command without waiting for the result, because the page may be gone by then. */
  tell(method: string, params: Params = {}, session = ''): void {
    this.call(method, params, session).catch(() => {});
  }

  on<T = Params>(event: string, listener: (params: T, session: string) => void): void {
    const list = this.#listeners.get(event);
    if (list) list.push(listener);
    else this.#listeners.set(event, [listener]);
  }

  #receive(text: string): void {
    const message = JSON.parse(text) as {
      id?: number;
      method?: string;
      params?: unknown;
      sessionId?: string;
      result?: unknown;
      error?: { message: string };
    };
    if (message.id !== undefined) {
      const call = this.#waiting.get(message.id);
      this.#waiting.delete(message.id);
      if (message.error) call?.failed(new Error(`${call.method}: ${message.error.message}`));
      else call?.done(message.result as never);
    } else if (message.method) {
      for (const f of this.#listeners.get(message.method) ?? [])
        f(message.params as never, message.sessionId ?? '');
    }
  }
}
