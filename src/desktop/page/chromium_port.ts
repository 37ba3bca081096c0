import type { BridgePort } from '../../base/core/port.js';
import {
  BINDING,
  HOST_PATH,
  INBOX,
  type Announced,
  type Expected,
  type FromPage,
  type ToPage,
} from '../core/messages.js';
import { decode, encodeParts, inPieces, MORE, PAGE_PIECE } from '../core/wire.js';
import { base64 } from './base64.js';
import { outgoing } from './outgoing.js';
import { largeFiles } from './pieces.js';

/** Defined by the host, in front of this script. */
declare const setup: { platform: string; uiPlatform?: string };

const globals = globalThis as unknown as Record<string, unknown>;
const post = globals[BINDING] as (message: string) => void;
delete globals[BINDING];

const tell = outgoing(post, (message) => inPieces(encodeParts(message, base64), PAGE_PIECE));

// A random start, because the host keeps the results for all pages and frames in one list.
let next = Math.floor(Math.random() * 1e12);
const waiting = new Map<number, { done(value: unknown): void; failed(error: Error): void }>();
const listeners = new Map<string, ((data: unknown) => void)[]>();

function ask(message: (id: number) => FromPage): Promise<unknown> {
  const id = next++;
  return new Promise((done, failed) => {
    waiting.set(id, { done, failed });
    tell(message(id));
  });
}

/** Results of synchronous calls that arrived before the page made the call. */
const ahead = new Map<string, unknown>();
// These results are only for the start of the page. Later calls need the current data.
window.addEventListener('DOMContentLoaded', () => ahead.clear());

/** Set while a long event is arriving. Later events wait for it, so that the order stays the same. */
let events: Promise<void> | undefined;

function inOrder(event: Promise<ToPage> | ToPage): Promise<void> {
  const turn = (events ?? Promise.resolve())
    .then(() => event)
    .then(deliver)
    .catch(reportError)
    .then(() => {
      if (events === turn) events = undefined;
    });
  events = turn;
  return turn;
}

/** Long messages that were announced. Each of them arrives as a file. */
const announced = new Map<number, { take(file?: File): void; read: Promise<void> }>();

function announce(id: number, lengths: number[], call?: number): void {
  let take: (file?: File) => void = () => {};
  const whole = new Promise<File | undefined>((done) => (take = done)).then((file) =>
    readMessage(file, lengths),
  );
  const read =
    call === undefined
      ? inOrder(whole)
      : whole.then(deliver, () => deliver(['error', call, 'The answer was lost.']));
  announced.set(id, { take, read });
}

/** Receives the file of an announced message. Without a file, the message is lost. */
function bring(id: number, file?: File): Promise<void> | undefined {
  const message = announced.get(id);
  announced.delete(id);
  message?.take(file);
  return message?.read;
}

async function readMessage(file: File | undefined, lengths: number[]): Promise<ToPage> {
  if (!file) throw new Error('A message was lost.');
  let at = 0;
  const parts = lengths.map((length) => file.slice(at, (at += length)).arrayBuffer());
  const [text, ...raw] = (await Promise.all(parts)).map((part) => new Uint8Array(part));
  return decode(new TextDecoder().decode(text), base64, raw) as ToPage;
}

async function expect([, channel, answer, member]: Expected, file: File): Promise<void> {
  // Twice as fast as the file's own text().
  const content: unknown = JSON.parse(new TextDecoder().decode(await file.arrayBuffer()));
  if (typeof content === 'object' && content !== null && !Array.isArray(content))
    ahead.set(channel, { ...answer, [member]: content });
}

function receive(message: ToPage | Announced): void {
  if (message[0] === 'file') announce(message[1], message[2], message[3]);
  else if (message[0] === 'event' && events) void inOrder(message);
  else deliver(message);
}

function deliver(message: ToPage): void {
  if (message[0] === 'event') {
    for (const f of listeners.get(message[1]) ?? []) {
      try {
        f(message[2]);
      } catch (e) {
        reportError(e);
      }
    }
    return;
  }
  const id = message[1];
  const call = waiting.get(id);
  waiting.delete(id);
  if (message[0] === 'error') call?.failed(new Error(message[2]));
  else call?.done(message[2]);
}

function waitForAnswer(id: number): unknown {
  let text = '';
  for (;;) {
    const request = new XMLHttpRequest();
    request.open('GET', HOST_PATH + id, false);
    request.send();
    const piece = request.responseText;
    text += piece.slice(1);
    if (!piece.startsWith(MORE)) return decode(text, base64);
  }
}

Object.defineProperty(globals, INBOX, {
  value(sent: string | number, file?: File) {
    if (typeof sent === 'number') return bring(sent, file);
    const message = decode(sent, base64);
    return file ? expect(message as Expected, file) : receive(message as ToPage | Announced);
  },
});

export const port: BridgePort = {
  ...setup,
  invoke: (channel, ...args) => ask((id) => ['invoke', id, channel, args]),
  sync(channel, ...args) {
    if (ahead.has(channel)) {
      const answer = ahead.get(channel);
      ahead.delete(channel);
      return answer;
    }
    const id = next++;
    tell(['sync', id, channel, args], true);
    try {
      return waitForAnswer(id);
    } catch {
      // The page is being left. The call has been sent, but its result can't arrive anymore.
      return null;
    }
  },
  send: (channel, ...args) => tell(['send', channel, args]),
  on(channel, f) {
    const list = listeners.get(channel);
    if (list) list.push(f);
    else listeners.set(channel, [f]);
  },
  expose(name, api) {
    const freeze = (value: unknown): void => {
      if (typeof value !== 'object' || value === null) return;
      Object.values(value).forEach(freeze);
      Object.freeze(value);
    };
    freeze(api);
    Object.defineProperty(globals, name, { value: api, enumerable: true });
  },
};

if (window === top) {
  // Always asking to stay makes Chromium wait for the host, which has then received every call of the page's own
  // listeners. This listener runs first, so it notices if one of them also asks to stay.
  window.addEventListener('beforeunload', (event) => {
    event.preventDefault();
    event.preventDefault = () => tell(['refuse'], true);
  });
  window.addEventListener('focus', () => tell(['focus', true]));
  window.addEventListener('blur', () => tell(['focus', false]));
}

largeFiles();

// Pages can't open windows. The host decides what happens with the address.
window.open = (url) => {
  if (url) tell(['open', new URL(url, location.href).href]);
  return null;
};
const follow = (event: MouseEvent): void => {
  if (event.defaultPrevented) return;
  const link = event.composedPath().find((n) => n instanceof HTMLAnchorElement && n.href !== '');
  if (!(link instanceof HTMLAnchorElement) || link.hasAttribute('download')) return;
  const elsewhere = link.protocol.startsWith('http') && link.origin !== location.origin;
  if (!elsewhere && link.target !== '_blank' && !event.ctrlKey && !event.shiftKey && event.button === 0)
    return;
  event.preventDefault();
  if (event.button < 2) tell(['open', link.href]);
};
window.addEventListener('click', follow);
window.addEventListener('auxclick', follow);

const devices = navigator.mediaDevices as MediaDevices | undefined;
const getUserMedia = devices?.getUserMedia.bind(devices);
if (devices && getUserMedia)
  devices.getUserMedia = async (wanted) => {
    await ask((id) => ['camera', id, Boolean(wanted?.video), Boolean(wanted?.audio)]);
    return getUserMedia(wanted);
  };
