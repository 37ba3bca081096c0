/*
 * Connects one Chromium page to the host over the DevTools protocol. The constructor subscribes to
 * events; attach() then sets the session that filters them and installs the bridge script. From
 * there, calls arrive as binding payloads, go to the shared channels or to noticed(), and most
 * results return as an expression evaluated in the page. Two maps, kept current by events, tell
 * which frame and address a call comes from.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Ahead, Caller, Gone, HostPage, Wire } from '../host.js';
import {
  BINDING,
  INBOX,
  type Announced,
  type Expected,
  type FromPage,
  type ToPage,
} from '../../core/messages.js';
import { ALONE, decode, encode, MORE } from '../../core/wire.js';
import { base64 } from './base64.js';
import type { Channels } from './calls.js';
import type { Cdp } from './cdp.js';
import type { Files } from './files.js';
import type { Site } from './site.js';

/** Messages above this length, in characters, arrive sooner as a file. */
const LONG = 1_000_000;

export interface Shared {
  cdp: Cdp;
  site: Site;
  channels: Channels;
  files: Files;
}

interface Context {
  id: number;
  auxData?: { frameId?: string };
}
interface Frame {
  id: string;
  parentId?: string;
  url: string;
  urlFragment?: string;
}

/**
 * A page in Chromium that has the bridge script. This class receives the page's calls, and sends results and events to
 * it.
 */
export class Page implements HostPage {
  destroyed = false;
  readonly #frames = new Map<string, string>();
  readonly #contexts = new Map<number, string>();
  /** The pieces of messages that haven't arrived completely, by the context that sends them. */
  readonly #incomplete = new Map<number, string[]>();
  readonly #loading: (() => void)[] = [];
  readonly #gone: ((why: Gone) => void)[] = [];
  #session = '';
  /**
   * Also the id of the main frame: a caller counts as `main` if its frame has this id.
   */
  #target = '';

  constructor(protected readonly shared: Shared) {
    const { cdp } = shared;
    this.hear<{ payload: string; executionContextId: number }>('Runtime.bindingCalled', (e) => {
      const context = e.executionContextId;
      // The first character marks how payloads belong together. Three payloads marked MORE, MORE
      // and neither marker leave one, then two stored pieces, and the third completes the message,
      // which is decoded from all three.
      if (e.payload.startsWith(ALONE)) {
        this.#receive(decode(e.payload.slice(1), base64) as FromPage, context);
        return;
      }
      const pieces = this.#incomplete.get(context) ?? [];
      pieces.push(e.payload.slice(1));
      if (e.payload.startsWith(MORE)) {
        this.#incomplete.set(context, pieces);
        return;
      }
      this.#incomplete.delete(context);
      this.#receive(decode(pieces, base64) as FromPage, context);
    });
    this.hear<{ context: Context }>('Runtime.executionContextCreated', ({ context }) =>
      this.#contexts.set(context.id, context.auxData?.frameId ?? ''),
    );
    // The contexts' ids are void now, so half-received messages can't be completed, and stored
    // answers for this page are dropped too.
    this.hear('Runtime.executionContextsCleared', () => {
      this.#contexts.clear();
      this.#incomplete.clear();
      shared.site.answers.forget(this);
    });
    this.hear<{ frame: Frame }>('Page.frameNavigated', ({ frame }) => {
      this.#frames.set(frame.id, frame.url + (frame.urlFragment ?? ''));
      if (!frame.parentId) this.loaded();
    });
    this.hear<{ frameId: string; url: string }>('Page.navigatedWithinDocument', (e) =>
      this.#frames.set(e.frameId, e.url),
    );
    // Matched by target instead of through hear(), because these events concern the target and
    // don't come from the page's own session.
    cdp.on<{ targetId: string; status: string }>('Target.targetCrashed', (e) => {
      if (e.targetId === this.#target) this.ended(e.status === 'killed' ? 'killed' : 'crashed');
    });
    cdp.on<{ targetId: string }>('Target.targetDestroyed', (e) => {
      if (e.targetId === this.#target && !this.destroyed) {
        // Set before closed() runs, so that the hook finds the page already gone, and a repeated
        // event does nothing.
        this.destroyed = true;
        this.closed();
      }
    });
  }

  /** Takes over an open page, and adds the bridge script to everything that the page loads from now on. */
  async attach(target: string, bridge: string, uiPlatform?: string): Promise<void> {
    const { cdp } = this.shared;
    this.#target = target;
    const { sessionId } = await cdp.call<{ sessionId: string }>('Target.attachToTarget', {
      targetId: target,
      flatten: true,
    });
    // Has to be set before the commands below: do() sends to this session, and hear() would
    // discard the existing contexts that Runtime.enable reports.
    this.#session = sessionId;
    const port = readFileSync(join(import.meta.dirname, '..', '..', 'chromium_port.js'), 'utf8');
    const setup = JSON.stringify({ platform: process.platform, uiPlatform });
    // The function keeps `setup` and `host` out of the page's global scope, and the line breaks
    // keep a final line comment in either script from swallowing what follows.
    const source = `(() => { const setup = ${setup};\n${port}\nconst host = hostPort.port;\n${readFileSync(bridge, 'utf8')}\n})();`;
    await Promise.all([
      this.do('Runtime.enable'),
      this.do('Page.enable'),
      this.do('Runtime.addBinding', { name: BINDING }),
      this.do('Page.addScriptToEvaluateOnNewDocument', { source }),
    ]);
  }

  send(channel: string, data?: Wire): void {
    this.#tell(['event', channel, data]);
  }
  onLoading(f: () => void): void {
    this.#loading.push(f);
  }
  onGone(f: (why: Gone) => void): void {
    this.#gone.push(f);
  }
  /** Call this when the page has ended by itself or with its browser. */
  ended(why: Gone): void {
    for (const f of this.#gone) f(why);
  }
  destroy(): void {
    // This just asks Chromium to close the page; `destroyed` and closed() follow with
    // Target.targetDestroyed.
    this.shared.cdp.tell('Target.closeTarget', { targetId: this.#target });
  }

  /** Sends a command to this page. */
  protected do<T = object>(method: string, params: Record<string, unknown> = {}): Promise<T> {
    return this.shared.cdp.call<T>(method, params, this.#session);
  }
  protected hear<T>(event: string, f: (params: T) => void): void {
    // Compared when the event arrives, so the constructor can subscribe before a session exists.
    this.shared.cdp.on<T>(event, (params, session) => {
      if (session === this.#session) f(params);
    });
  }
  protected get target(): string {
    return this.#target;
  }
  protected loaded(): void {
    for (const f of this.#loading) f();
  }
  protected closed(): void {}
  /** Handles messages of the page's `BridgePort` that are meant for the host itself. */
  protected noticed(message: FromPage, _from: Caller): void {
    if (message[0] === 'camera') this.answer(message[1], null);
  }

  protected answer(id: number, value: Wire, context?: number): void {
    this.#tell(['answer', id, value], context);
  }

  #tell(message: ToPage, contextId?: number): void {
    if (this.destroyed || !this.#session) return;
    const raw: Uint8Array[] = [];
    let text = encode(message, base64, raw);
    // A text of 1,200 ASCII characters with one 5,000-byte array goes as a file with the part
    // lengths [1200, 5000]. The same text without arrays is sent directly.
    if (raw.length > 0 || text.length > LONG) {
      const parts = [Buffer.from(text), ...raw];
      const id = this.shared.files.next();
      const call = message[0] === 'answer' ? message[1] : undefined;
      // This short message keeps the long one's place in the order.
      const file: Announced = ['file', id, parts.map((p) => p.length), call];
      text = encode(file, base64);
      void this.shared.files.bring(id, parts, this.#session, contextId);
    }
    // JSON.stringify turns the text into a string literal, so quotes and line breaks in it can't
    // end the expression early.
    const expression = `${INBOX}(${JSON.stringify(text)})`;
    this.shared.cdp.tell('Runtime.evaluate', { expression, contextId }, this.#session);
  }

  protected async answerAhead(ahead: Ahead): Promise<void> {
    const found = ahead.expected();
    if (!found) return;
    const message: Expected = ['ahead', ahead.channel, found.answer as Record<string, unknown>, found.member];
    await this.shared.files.hand(found.file, encode(message, base64), this.#session);
  }

  #receive(message: FromPage, context: number): void {
    const frame = this.#contexts.get(context) ?? '';
    const from: Caller = {
      url: this.shared.site.fileAddress(this.#frames.get(frame) ?? ''),
      main: frame === this.#target,
      // Bound to the sender's context, so a call from a subframe gets its reply there and not in
      // the main frame.
      reply: (channel, data) => this.#tell(['event', channel, data], context),
    };
    if (message[0] === 'invoke') void this.#invoke(message[1], message[2], message[3], from, context);
    else if (message[0] === 'sync') void this.#sync(message[1], message[2], message[3], from);
    else if (message[0] === 'send') this.shared.channels.hear(message[1], from, message[2]);
    else this.noticed(message, from);
  }

  async #invoke(id: number, channel: string, args: Wire[], from: Caller, context: number): Promise<void> {
    try {
      // Sending is inside the `try` too: a result that can't be encoded reaches the page as an
      // error.
      this.answer(id, await this.shared.channels.answer(channel, from, args), context);
    } catch (e) {
      this.#tell(['error', id, e instanceof Error ? e.message : String(e)], context);
    }
  }

  async #sync(id: number, channel: string, args: Wire[], from: Caller): Promise<void> {
    // A failure looks like a null result to the page. The answer isn't pushed but stored for
    // `Site`, which serves it on request; storing it with this page lets forget() drop it.
    const value = await this.shared.channels.answer(channel, from, args).catch(() => null);
    this.shared.site.answers.put(id, encode(value, base64), this);
  }
}
