import { createHash, randomBytes, webcrypto } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import jsQR from 'jsqr';
import sharp from 'sharp';
import type { Fields } from '../../src/base/core/result.js';

const { subtle } = webcrypto;
const bytes = (text: string) => Buffer.from(text, 'base64url');
const utf8 = (text: string) => new TextEncoder().encode(text);
const ECDH = { name: 'ECDH', namedCurve: 'P-256' };

export type Received = Fields & { t: string; i: string };

/** An owner's phone with the phone page open. It knows only what the QR code and the relay tell it. */
export class Phone {
  /** The notifications that the phone has shown. */
  readonly notices: (Fields & { push?: string })[] = [];
  private readonly received: Received[] = [];
  private readonly known = new Set<string>();
  private ack: string[] = [];

  private constructor(
    private readonly relay: string,
    readonly room: string,
    private readonly secret: string,
    private readonly key: webcrypto.CryptoKey,
    /** The four digits that the phone shows for comparison. */
    readonly code: string,
  ) {}

  /** Scans a QR code and connects. `relay` is the relay's address for this phone. */
  static async scan(link: string, relay: string): Promise<Phone> {
    const parts = /\/phone\/#p=([\w-]{22})\.([\w-]{43})\.([\w-]{43})\.([\w-]{87})\.([^.]*)$/.exec(link);
    if (!parts) throw new Error(`That code can't be read: ${link}`);
    const [, room, claimAuth, qk, pcPub] = parts as unknown as [string, string, string, string, string];
    const phoneKeys = await subtle.generateKey(ECDH, false, ['deriveBits']);
    const phonePub = Buffer.from(await subtle.exportKey('raw', phoneKeys.publicKey)).toString('base64url');
    const proof = await subtle.importKey('raw', bytes(qk), { name: 'HMAC', hash: 'SHA-256' }, false, [
      'sign',
    ]);
    const mac = await subtle.sign('HMAC', proof, utf8(`pelmora-claim-1|${room}|${phonePub}`));
    const secret = randomBytes(32).toString('base64url');
    const claim = { claimAuth, phonePub, mac: Buffer.from(mac).toString('base64url'), phoneAuth: secret };
    await post(relay, { op: 'claim', room, ...claim });

    const pc = await subtle.importKey('raw', bytes(pcPub), ECDH, false, []);
    const shared = await subtle.deriveBits({ name: 'ECDH', public: pc }, phoneKeys.privateKey, 256);
    const material = await subtle.importKey('raw', shared, 'HKDF', false, ['deriveBits']);
    const derive = async (label: string, length: number) => {
      const info = utf8(`${label}|${room}`);
      const way = { name: 'HKDF', hash: 'SHA-256', salt: bytes(qk), info };
      return new Uint8Array(await subtle.deriveBits(way, material, length * 8));
    };
    const key = await subtle.importKey('raw', await derive('pelmora-room-key-1', 32), 'AES-GCM', false, [
      'encrypt',
      'decrypt',
    ]);
    const [a, b, c, d] = await derive('pelmora-confirm-1', 4);
    const number = a! * 2 ** 24 + b! * 2 ** 16 + c! * 2 ** 8 + d!;
    return new Phone(relay, room, secret, key, `000${number % 10_000}`.slice(-4));
  }

  private ask(op: string, more: Fields = {}): Promise<Fields> {
    return post(this.relay, { op, room: this.room, side: 'phone', secret: this.secret, ...more });
  }

  async open(open = true): Promise<void> {
    await this.ask('open', { open });
  }

  async seal(message: Fields, bound = 'phone>pc'): Promise<string> {
    const iv = randomBytes(12);
    const way = { name: 'AES-GCM', iv, additionalData: utf8(`${this.room}|${bound}`) };
    const sealed = await subtle.encrypt(way, this.key, utf8(JSON.stringify(message)));
    return Buffer.concat([iv, Buffer.from(sealed)]).toString('base64url');
  }

  private async unseal(sealed: string, bound: string): Promise<Buffer> {
    const whole = bytes(sealed);
    const way = { name: 'AES-GCM', iv: whole.subarray(0, 12), additionalData: utf8(`${this.room}|${bound}`) };
    return Buffer.from(await subtle.decrypt(way, this.key, whole.subarray(12)));
  }

  /** Sends a message and returns its id. To send the same message again, pass this id as `i`. */
  async say(t: string, more: Fields = {}): Promise<string> {
    const message = { t, i: randomBytes(8).toString('hex'), at: Date.now(), ...more };
    await this.ask('send', { c: await this.seal(message) });
    return message.i;
  }

  /** Forgets all received messages, as if they had been lost on the way. */
  forget(): void {
    this.received.length = 0;
    this.known.clear();
  }

  /** Waits for the next message that fits. Other messages are kept for later calls. */
  async next(fits: string | ((message: Received) => boolean), limit = 240_000): Promise<Received> {
    const wanted = typeof fits === 'string' ? ({ t }: Received) => t === fits : fits;
    for (const end = Date.now() + limit; Date.now() < end; await wait(100)) {
      await this.fetch();
      const at = this.received.findIndex(wanted);
      if (at >= 0) return this.received.splice(at, 1)[0]!;
    }
    throw new Error(`The phone got no such message, only: ${this.received.map(({ t }) => t).join()}`);
  }

  private async fetch(): Promise<void> {
    const { msgs, notices } = (await this.ask('fetch', { ack: this.ack })) as {
      msgs: { k: string; c: string }[];
      notices: { c: string; push?: string }[];
    };
    const json = async (sealed: string, bound: string) =>
      JSON.parse((await this.unseal(sealed, bound)).toString()) as Received;
    for (const { c, push } of notices) this.notices.push({ ...(await json(c, 'notice')), push });
    this.ack = msgs.map(({ k }) => k);
    for (const { c } of msgs) {
      const message = await json(c, 'pc>phone');
      // If the computer gets no answer, it sends the same message again.
      if (!this.known.has(message.i)) this.received.push(message);
      this.known.add(message.i);
    }
  }

  /** Loads the file that a "file" message announced, and checks its size and digest as the phone page does. */
  async load({ f, of, bytes: whole, size, sha }: Received): Promise<Buffer> {
    const { chunks, bytes: told } = (await this.ask('fget', { file: f })) as {
      chunks: string[];
      bytes: number;
    };
    const sealed = chunks.reduce((sum, chunk) => sum + bytes(chunk).length, 0);
    if (chunks.length !== of || sealed !== whole || told !== whole)
      throw new Error('The file came in other pieces.');
    const parts = await Promise.all(chunks.map((chunk, n) => this.unseal(chunk, `file|${f}|${n}|${of}`)));
    const file = Buffer.concat(parts);
    if (file.length !== size || createHash('sha256').update(file).digest('base64url') !== sha)
      throw new Error('The file is damaged.');
    return file;
  }
}

async function post(relay: string, body: Fields): Promise<Fields> {
  const answer = await fetch(relay, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });
  if (!answer.ok) throw new Error(`The relay refused "${String(body.op)}" (${answer.status}).`);
  return (await answer.json()) as Fields;
}

/** Reads a QR code from a data URL or a screenshot. */
export async function readCode(picture: string | Buffer): Promise<string> {
  const bytes = typeof picture === 'string' ? Buffer.from(picture.split(',')[1]!, 'base64') : picture;
  const { data, info } = await sharp(bytes).ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  const found = jsQR(new Uint8ClampedArray(data), info.width, info.height);
  if (!found) throw new Error("There is no code in that picture, or it can't be read.");
  return found.data;
}
