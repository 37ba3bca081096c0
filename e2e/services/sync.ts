import { createHash } from 'node:crypto';
import { isRecord } from '../../src/base/core/result.js';
import type { Asked, Reply } from './server.js';

const MOST_IN_BLOB = 8 * 1024 * 1024;
const MOST_IN_HEAD = 4 * 1024 * 1024;
const ID = /^[0-9a-f]{64}$/;

/** Everything that the server keeps for one sync code. docs/sync.md explains "head" and "blob". */
interface Room {
  version: number;
  head: Buffer;
  blobs: Map<string, Buffer>;
  /** The ids of the blobs that the head refers to. */
  needed: Set<string>;
}

const rooms = new Map<string, Room>();

/** Stands in for the sync server. It rejects every request that the real one would reject. */
export function answerSync({ method, path, headers, raw, body }: Asked): Reply {
  const [, name = '', what = '', id = '', ...more] = path.slice('/sync'.length).split('/');
  const credential = /^Bearer ([\w-]{43})$/.exec(headers.authorization ?? '')?.[1] ?? '';
  if (!ID.test(name) || more.length > 0) return { status: 404 };
  if (createHash('sha256').update(credential).digest('hex') !== name) return { status: 401 };
  const room = rooms.get(name) ?? { version: 0, head: Buffer.alloc(0), blobs: new Map(), needed: new Set() };
  rooms.set(name, room);

  switch (`${method} ${what}`) {
    case 'GET head':
      if (!room.version) return { status: 404 };
      if (headers['if-none-match'] === etag(room)) return { status: 304, headers: { etag: etag(room) } };
      return { headers: { etag: etag(room) }, body: room.head };
    case 'PUT head':
      return putHead(room, headers, raw, body);
    case 'POST missing':
      if (!onlyIds(body.ids) || Object.keys(body).length !== 1) return { status: 400 };
      return { body: { missing: body.ids.filter((one) => !room.blobs.has(one)) } };
    case 'PUT blob':
      if (!ID.test(id) || headers['content-type'] !== 'application/octet-stream') return { status: 400 };
      if (raw.length > MOST_IN_BLOB) return { status: 413 };
      if (raw.length < 16) return { status: 400 };
      room.blobs.set(id, raw);
      return { body: {} };
    case 'GET blob':
      return room.blobs.has(id) ? { body: room.blobs.get(id) } : { status: 404 };
    default:
      return { status: 405 };
  }
}

function putHead(room: Room, headers: Asked['headers'], raw: Buffer, body: Asked['body']): Reply {
  const known = room.version ? headers['if-match'] === etag(room) : headers['if-none-match'] === '*';
  if (!headers['if-match'] && !headers['if-none-match']) return { status: 428 };
  if (!known) return { status: 412 };
  if (raw.length > MOST_IN_HEAD) return { status: 413 };
  const { head, add, drop, ...more } = body;
  if (!isRecord(body) || Object.keys(more).length || typeof head !== 'string') return { status: 400 };
  if (!onlyIds(add) || !onlyIds(drop)) return { status: 400 };
  if (add.some((id) => room.needed.has(id)) || drop.some((id) => !room.needed.has(id)))
    return { status: 400 };
  if (add.some((id) => !room.blobs.has(id))) return { status: 409 };
  for (const id of add) room.needed.add(id);
  for (const id of drop) room.needed.delete(id);
  room.head = Buffer.from(head, 'base64');
  // The version is at least the current time. So after the server was restored from a backup, no version number is
  // used again for a different head.
  room.version = Math.max(room.version + 1, Date.now());
  return { headers: { etag: etag(room) }, body: {} };
}

function etag({ version }: Room): string {
  return `"${version}"`;
}

function onlyIds(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((id) => typeof id === 'string' && ID.test(id));
}

/** Saves the state of all rooms and returns a function that restores it, as if the server had lost its newest data. */
export function syncBackup(): () => void {
  const then = [...rooms].map(([name, room]) => [name, { ...room, needed: new Set(room.needed) }] as const);
  return () => {
    rooms.clear();
    for (const [name, room] of then) rooms.set(name, room);
  };
}
