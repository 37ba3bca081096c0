import {
  createCipheriv,
  createDecipheriv,
  createECDH,
  createHmac,
  hkdfSync,
  randomBytes,
  timingSafeEqual,
} from 'node:crypto';

/**
 * Encrypts everything that passes through the relay. The room, the direction, and a chunk's place in its file are
 * authenticated too, so the relay can neither read a message nor pass it off as another.
 */
type Direction = 'pc>phone' | 'phone>pc' | 'notice';

/** A phone that is paired or being paired, as saved in the vault. */
export interface PhoneRecord {
  room: string;
  /** This computer's secret for its requests about the room. */
  pc: string;
  /** The secret in the QR code. Deleted, like `priv`, once a phone has scanned it. */
  qk?: string;
  priv?: string;
  name: string;
  created: number;
  lastSeen: number;
  /** Messages that were already handled. */
  seen: [id: string, at: number][];
  confirm?: true;
  key?: string;
  code?: string;
  claimed?: number;
  held?: true;
  heldAt?: number;
}

/** What the relay reports about the phone that scanned the code. */
interface Claim {
  phonePub?: unknown;
  mac?: unknown;
  at?: number;
}

// The page on the phone uses the same three labels. If they differed, phones couldn't be paired.
const CLAIM = 'pelmora-claim-1';
const ROOM_KEY = 'pelmora-room-key-1';
const CONFIRM = 'pelmora-confirm-1';

const IV = 12;
const TAG = 16;

export function seal(key: string, room: string, dir: Direction, value: object): string {
  return sealBytes(key, `${room}|${dir}`, Buffer.from(JSON.stringify(value)));
}

export function sealChunk(
  key: string,
  room: string,
  file: string,
  n: number,
  of: number,
  bytes: Uint8Array,
): string {
  return sealBytes(key, `${room}|file|${file}|${n}|${of}`, bytes);
}

/** Throws if the text wasn't encrypted with this key for this room and direction. */
export function unseal(key: string, room: string, dir: Direction, text: string): unknown {
  const bytes = Buffer.from(text, 'base64url');
  if (bytes.length < IV + TAG + 1) throw new Error('too short to be sealed');
  const decipher = createDecipheriv('aes-256-gcm', Buffer.from(key, 'base64url'), bytes.subarray(0, IV), {
    authTagLength: TAG,
  });
  decipher.setAAD(Buffer.from(`${room}|${dir}`));
  decipher.setAuthTag(bytes.subarray(-TAG));
  const plain = Buffer.concat([decipher.update(bytes.subarray(IV, -TAG)), decipher.final()]);
  return JSON.parse(plain.toString('utf8')) as unknown;
}

function sealBytes(key: string, bound: string, plain: Uint8Array): string {
  const iv = randomBytes(IV);
  const cipher = createCipheriv('aes-256-gcm', Buffer.from(key, 'base64url'), iv, { authTagLength: TAG });
  cipher.setAAD(Buffer.from(bound));
  return Buffer.concat([iv, cipher.update(plain), cipher.final(), cipher.getAuthTag()]).toString('base64url');
}

/**
 * Returns the room's key and the four digits that both screens show, or null if the phone hasn't scanned our QR code.
 */
export function finishPairing(
  record: Pick<PhoneRecord, 'room' | 'qk' | 'priv'>,
  claim: Claim,
): { key: string; code: string } | null {
  const { phonePub, mac } = claim;
  if (!record.qk || !record.priv || typeof phonePub !== 'string' || typeof mac !== 'string') return null;
  const qk = Buffer.from(record.qk, 'base64url');
  const proof = Buffer.from(
    createHmac('sha256', qk).update(`${CLAIM}|${record.room}|${phonePub}`).digest('base64url'),
  );
  const givenMac = Buffer.from(mac);
  if (givenMac.length !== proof.length || !timingSafeEqual(givenMac, proof)) return null;

  const pc = createECDH('prime256v1');
  pc.setPrivateKey(Buffer.from(record.priv, 'base64url'));
  const shared = pc.computeSecret(Buffer.from(phonePub, 'base64url'));
  const derive = (label: string, length: number) =>
    Buffer.from(hkdfSync('sha256', shared, qk, `${label}|${record.room}`, length));
  return {
    key: derive(ROOM_KEY, 32).toString('base64url'),
    code: String(derive(CONFIRM, 4).readUInt32BE() % 10000).padStart(4, '0'),
  };
}
