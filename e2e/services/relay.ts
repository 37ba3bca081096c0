import { randomBytes } from 'node:crypto';
import { isRecord, type Fields } from '../../src/base/core/result.js';
import type { Asked, Reply } from './server.js';

/**
 * Stands in for the relay between a computer and its phones, which Pelmora's maker runs. It stores encrypted messages
 * that it can't read, and checks every request as strictly as the real one.
 */

const CLAIM_MS = 10 * 60_000;
const MOST_IN_ANSWER = 8;
const MOST_IN_MESSAGE = 1_500_000;
const MOST_IN_CHUNK = 2_900_000;

interface Message {
  k: string;
  c: string;
}
interface File {
  of: number;
  bytes: number;
  chunks: Map<number, string>;
}
interface Room {
  account: string;
  pcAuth: string;
  claimAuth: string;
  pcPub: string;
  made: number;
  claim?: { phonePub: string; mac: string; at: number };
  phoneAuth?: string;
  confirmed: boolean;
  peerSeen: number;
  open: boolean;
  toPc: Message[];
  toPhone: Message[];
  /** The notifications that the phone has shown. */
  notices: { c: string; push?: string }[];
  files: Map<string, File>;
}

const rooms = new Map<string, Room>();
const text = (value: unknown, bytes: number): value is string =>
  typeof value === 'string' && /^[\w-]+$/.test(value) && Buffer.from(value, 'base64url').length === bytes;
const no = (status: number, error?: string): Reply => ({ status, body: error ? { error } : {} });
const done: Reply = { body: {} };
const GONE: Reply = { status: 410, body: { gone: true } };

export function answerRelay({ method, headers, body }: Asked): Reply {
  if (method !== 'POST' || headers['content-type'] !== 'application/json') return no(415);
  if (body.op === 'prune') return prune(body);
  if (body.op === 'create') return create(body);
  const room = rooms.get(String(body.room));
  if (!room) return GONE;
  if (body.op === 'claim') return claim(room, body);
  const secret = body.side === 'pc' ? room.pcAuth : room.phoneAuth;
  if (!secret || body.secret !== secret) return no(403, 'Not allowed.');
  return body.side === 'pc' ? forPc(room, body) : forPhone(room, body);
}

function prune({ account, keep }: Fields): Reply {
  if (!account || !Array.isArray(keep)) return no(400);
  for (const [id, room] of rooms) if (room.account === account && !keep.includes(id)) rooms.delete(id);
  return done;
}

function create({ room, account, pcAuth, claimAuth, pcPub, confirm }: Fields): Reply {
  const whole = text(room, 16) && text(pcAuth, 32) && text(claimAuth, 32) && text(pcPub, 65);
  if (!whole || typeof account !== 'string' || account.length < 20 || confirm !== true) return no(400);
  if (rooms.has(room)) return no(409);
  rooms.set(room, {
    account,
    pcAuth,
    claimAuth,
    pcPub,
    made: Date.now(),
    confirmed: false,
    peerSeen: 0,
    open: false,
    toPc: [],
    toPhone: [],
    notices: [],
    files: new Map(),
  });
  return done;
}

function claim(room: Room, { claimAuth, phonePub, mac, phoneAuth }: Fields): Reply {
  if (room.claim || claimAuth !== room.claimAuth || Date.now() - room.made > CLAIM_MS) return no(403);
  if (typeof phonePub !== 'string' || typeof mac !== 'string' || typeof phoneAuth !== 'string')
    return no(400);
  room.claim = { phonePub, mac, at: Date.now() };
  room.phoneAuth = phoneAuth;
  return done;
}

function forPc(room: Room, body: Fields): Reply {
  switch (body.op) {
    case 'confirm':
      if (!room.claim) return no(409);
      room.confirmed = true;
      return done;
    case 'cancel':
    case 'unpair':
      rooms.delete(String(body.room));
      return done;
    case 'send':
      return take(room, body);
    case 'poll': {
      const { ack, every } = body;
      if (!Array.isArray(ack) || !Number.isInteger(every)) return no(400);
      room.toPc = room.toPc.filter(({ k }) => !ack.includes(k));
      const msgs = room.confirmed ? room.toPc.slice(0, MOST_IN_ANSWER) : [];
      const { claim: made, peerSeen, open } = room;
      return {
        body: { claim: made, peerSeen, peerActive: open, msgs, more: room.toPc.length > msgs.length },
      };
    }
    case 'fput':
      return put(room, body);
    case 'fdel':
      room.files.delete(String(body.file));
      return done;
    default:
      return no(400);
  }
}

function take(room: Room, { msgs, notice, push }: Fields): Reply {
  if (!room.confirmed || !Array.isArray(msgs) || msgs.length !== 1 || !isRecord(msgs[0])) return no(400);
  const { id, c } = msgs[0];
  if (typeof id !== 'string' || typeof c !== 'string') return no(400);
  if (c.length > MOST_IN_MESSAGE) return no(413);
  if (!room.toPhone.some(({ k }) => k === id)) room.toPhone.push({ k: id, c });
  if (typeof notice === 'string') room.notices.push({ c: notice, push: push as string | undefined });
  return done;
}

function put(room: Room, { file, n, of, bytes, c }: Fields): Reply {
  if (!room.confirmed || !text(file, 12) || typeof c !== 'string') return no(400);
  if (!Number.isInteger(n) || !Number.isInteger(of) || !Number.isInteger(bytes)) return no(400);
  if (Number(n) < 0 || Number(n) >= Number(of)) return no(400);
  if (c.length > MOST_IN_CHUNK || Number(of) > 13) return no(413);
  const known = room.files.get(file) ?? { of: Number(of), bytes: Number(bytes), chunks: new Map() };
  if (known.of !== of || known.bytes !== bytes) return no(400);
  known.chunks.set(Number(n), c);
  room.files.set(file, known);
  return done;
}

function forPhone(room: Room, body: Fields): Reply {
  room.peerSeen = Date.now();
  switch (body.op) {
    case 'open':
      room.open = body.open === true;
      return { body: { confirmed: room.confirmed } };
    case 'send':
      room.toPc.push({ k: randomBytes(6).toString('hex'), c: String(body.c) });
      return done;
    case 'fetch': {
      const { ack } = body;
      if (!Array.isArray(ack)) return no(400);
      room.toPhone = room.toPhone.filter(({ k }) => !ack.includes(k));
      const msgs = room.toPhone.slice(0, MOST_IN_ANSWER);
      return { body: { msgs, more: room.toPhone.length > msgs.length, notices: room.notices.splice(0) } };
    }
    case 'fget': {
      const file = room.files.get(String(body.file));
      const chunks = file && Array.from({ length: file.of }, (_, n) => file.chunks.get(n) ?? null);
      return { body: { bytes: file?.bytes, chunks: chunks ?? [] } };
    }
    default:
      return no(400);
  }
}
