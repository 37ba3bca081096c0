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
 * Everything that passes the relay is sealed here. Which way a message goes, its room, and a chunk's place in
 * its file are part of the seal, so the relay can't replay, move or read anything.
 */
type Direction = 'pc>phone' | 'phone>pc' | 'notice';

/** One phone, paired or being paired; kept in the vault. Live once it has a key and isn't held. */
export interface PhoneRecord {
  room: string;
  /** The PC's secret towards the relay. */
  pc: string;
  /** Known only to the PC and the QR code; gone, like priv, once the claim is taken. */
  qk?: string;
  priv?: string;
  name: string;
  created: number;
  lastSeen: number;
  /** Ids and times of messages already taken. */
  seen: [id: string, at: number][];
  confirm?: true;
  key?: string;
  code?: string;
  claimed?: number;
  held?: true;
  heldAt?: number;
}

/** What the relay tells of a phone that scanned the code. */
interface Claim {
  phonePub?: unknown;
  mac?: unknown;
  at?: number;
}

// The phone page uses the same three labels.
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

/** Throws at anything that this phone didn't seal for this room and direction. */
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

/** The room key and the four digits both screens show; null when the claim wasn't made with our QR code. */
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
  const given = Buffer.from(mac);
  if (given.length !== proof.length || !timingSafeEqual(given, proof)) return null;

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
