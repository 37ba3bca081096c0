import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { gunzip, gzip } from 'node:zlib';
import { crc32 } from '../../base/core/crc32.js';
import { toUtf8 } from '../../base/core/bytes.js';
import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { item, type Item, type Rec, type Store } from '../core/records.js';
import { atOnce } from './at_once.js';
import { digest, sha256, type Secrets } from './secrets.js';
import type { Service } from './service.js';
import { Trouble } from './trouble.js';

const VERSION = 1;
/** The records of a store are spread over this many packs, each a blob. So one new record sends only one small blob. */
const PACKS = 64;
const LARGEST_PACK = 256 * 1024 * 1024;

interface Pack {
  hash: string;
  items: Map<string, Item>;
  /** The pack can't be read right now. Nobody knows what is in it, so a new head keeps it as it is. */
  unread?: true;
}

interface Head {
  version: number;
  packs: Map<string, Pack>;
  /** The id of each computer's last change, by the computer's id. */
  last: Record<string, string>;
  /** The hashes of blobs that a computer couldn't read. Any computer that has their content sends them again. */
  lost: Set<string>;
}

type ReadBlob = () => Promise<Uint8Array | null>;

export type Sends = ReadonlyMap<Store, ReadonlyMap<string, Item | null>>;

export interface Room {
  readonly version: number;
  readonly last: Record<string, string>;
  readonly lost: ReadonlySet<string>;
  items(store: Store): Map<string, Item>;
  /** Whether the pack with this record can't be read right now; without a key, whether any pack of the store can't. */
  unread(store: Store, key?: string): boolean;
  /** Fetches what changed in the room; false when nothing did. */
  refresh(signal: AbortSignal): Promise<boolean>;
  /** Uploads those blobs that the server lacks. A blob whose function returns null is left out. */
  upload(blobs: ReadonlyMap<string, ReadBlob>, signal: AbortSignal): Promise<void>;
  download(hash: string, signal: AbortSignal): Promise<Buffer>;
  /** Tells the other computers which blobs can't be read. */
  reportLost(hashes: string[], signal: AbortSignal): Promise<void>;
  /** Sends lost blobs again. */
  restore(found: ReadonlyMap<string, ReadBlob>, signal: AbortSignal): Promise<void>;
  /**
   * Replaces the head by one with these records changed. `from` is this computer's id, `id` that of the change.
   * `offering` is called right before the new head is sent.
   */
  send(changes: Sends, from: string, id: string, offering: () => void, signal: AbortSignal): Promise<void>;
}

/** The shared office as the server keeps it: packs of records under one head. */
export function openRoom(service: Service, secrets: Secrets, cacheDir: string): Room {
  const noHead: Head = { version: 0, packs: new Map(), last: {}, lost: new Set() };
  let head = noHead;

  const cached = (hash: string) => join(cacheDir, hash);

  async function download(hash: string, signal: AbortSignal): Promise<Buffer> {
    const sealed = await service.blob(secrets.blobId(hash), signal).catch((error: unknown) => {
      throw error instanceof Trouble && error.why === 'missing' ? new Trouble('missing', hash) : error;
    });
    return secrets.openBlob(hash, sealed).catch(() => {
      throw new Trouble('damaged', hash);
    });
  }

  async function readPack(hash: string, signal: AbortSignal): Promise<Pack> {
    let bytes: Buffer;
    try {
      bytes = readFileSync(cached(hash));
      if (sha256(bytes) !== hash) throw new Error('damaged');
    } catch {
      bytes = await download(hash, signal);
      await keep(hash, bytes);
    }
    const records = fields(JSON.parse((await unzip(bytes)).toString()));
    const items = Object.entries(records).filter(([, value]) => isRecord(value));
    return { hash, items: new Map(items.map(([key, value]) => [key, item(value as Rec, digest)])) };
  }

  /** A file that was cut off does no harm, because its hash is checked when it's read. */
  async function keep(hash: string, bytes: Uint8Array): Promise<void> {
    try {
      await mkdir(cacheDir, { recursive: true });
      await writeFile(cached(hash), bytes);
    } catch {
      // Without a copy here, the pack is downloaded again when needed.
    }
  }

  function removeUnusedPacks(): void {
    const used = new Set([...head.packs.values()].map(({ hash }) => hash));
    try {
      for (const name of readdirSync(cacheDir)) if (!used.has(name)) rmSync(cached(name), { force: true });
    } catch {
      // There is no folder yet.
    }
  }

  function items(store: Store): Map<string, Item> {
    const all = new Map<string, Item>();
    for (const [name, pack] of head.packs)
      if (name.startsWith(`${store}.`)) for (const [key, record] of pack.items) all.set(key, record);
    return all;
  }

  function unread(store: Store, key?: string): boolean {
    if (key !== undefined) return head.packs.get(packOf(store, key))?.unread === true;
    return [...head.packs].some(([name, pack]) => pack.unread && name.startsWith(`${store}.`));
  }

  async function upload(blobs: ReadonlyMap<string, ReadBlob>, signal: AbortSignal): Promise<void> {
    if (blobs.size === 0) return;
    const byId = new Map([...blobs.keys()].map((hash) => [secrets.blobId(hash), hash]));
    const missing = await service.missing([...byId.keys()], signal);
    await atOnce(
      [...byId].filter(([id]) => missing.has(id)),
      async ([id, hash]) => {
        const plain = await blobs.get(hash)!();
        if (plain) await service.putBlob(id, await secrets.sealBlob(hash, plain), signal);
      },
    );
  }

  const seal = (packs: Fields, last: Record<string, string>, lost: Iterable<string>) =>
    secrets.sealHead(Buffer.from(JSON.stringify({ v: VERSION, packs, last, lost: [...lost] })));

  /** Replaces the head by one that differs only in its list of lost blobs. */
  async function replaceLost(lost: Set<string>, signal: AbortSignal): Promise<void> {
    const sealed = await seal(hashesOf(head.packs), head.last, lost);
    head = { ...head, lost, version: await service.putHead(head.version, sealed, [], [], signal) };
  }

  async function restore(found: ReadonlyMap<string, ReadBlob>, signal: AbortSignal): Promise<void> {
    const lost = new Set(head.lost);
    for (const [hash, read] of found) {
      const plain = await read();
      if (!plain || sha256(plain) !== hash) continue;
      await service.putBlob(secrets.blobId(hash), await secrets.sealBlob(hash, plain), signal);
      lost.delete(hash);
    }
    if (lost.size < head.lost.size) await replaceLost(lost, signal);
  }

  return {
    get version() {
      return head.version;
    },
    get last() {
      return head.last;
    },
    get lost() {
      return head.lost;
    },
    items,
    unread,
    upload,
    download,
    restore,

    async reportLost(hashes, signal) {
      const lost = new Set([...head.lost, ...hashes]);
      if (lost.size > head.lost.size) await replaceLost(lost, signal);
    },

    async refresh(signal) {
      const packsBefore = [...head.packs.values()];
      const allRead = packsBefore.every((pack) => !pack.unread);
      const found = await service.head(allRead ? head.version : 0, signal);
      if (!found) return false;
      if (found.version === 0) {
        head = noHead;
        return true;
      }
      const content = await readHead(secrets, found.sealed);
      const known = new Map(packsBefore.filter((pack) => !pack.unread).map((pack) => [pack.hash, pack]));
      const packs = new Map<string, Pack>();
      const lost = new Set(list(content.lost).map(text));
      const lostBefore = lost.size;
      await atOnce(Object.entries(fields(content.packs)), async ([name, hash]) => {
        try {
          packs.set(name, known.get(text(hash)) ?? (await readPack(text(hash), signal)));
        } catch (error) {
          if (!(error instanceof Trouble && error.blob)) throw error;
          packs.set(name, { hash: text(hash), items: new Map(), unread: true });
          lost.add(error.blob);
        }
      });
      const last = Object.fromEntries(
        Object.entries(fields(content.last)).map(([host, id]) => [host, text(id)]),
      );
      let { version } = found;
      if (lost.size > lostBefore)
        version = await service.putHead(
          version,
          await seal(fields(content.packs), last, lost),
          [],
          [],
          signal,
        );
      head = { version, packs, last, lost };
      removeUnusedPacks();
      const lostPacks = [...packs.values()].filter(({ hash }) => lost.has(hash));
      await restore(
        new Map(lostPacks.map(({ hash }) => [hash, () => readFile(cached(hash)).catch(() => null)])),
        signal,
      );
      return true;
    },

    async send(changes, from, id, offering, signal) {
      const packs = new Map(head.packs);
      const changedPacks = new Map<string, Map<string, Item>>();
      for (const [store, changed] of changes)
        for (const [key, record] of changed) {
          const name = packOf(store, key);
          if (packs.get(name)?.unread) throw new Trouble('damaged');
          const records = changedPacks.get(name) ?? new Map(packs.get(name)?.items);
          changedPacks.set(name, records);
          if (record) records.set(key, record);
          else records.delete(key);
        }
      const bytes = new Map<string, Buffer>();
      for (const [name, records] of changedPacks) {
        const content = Object.fromEntries([...records].map(([key, { value }]) => [key, value]));
        const zipped = await zip(JSON.stringify(content));
        const hash = sha256(zipped);
        bytes.set(hash, zipped);
        if (records.size) packs.set(name, { hash, items: records });
        else packs.delete(name);
      }
      await upload(
        new Map([...bytes].map(([hash, content]) => [hash, () => Promise.resolve(content)])),
        signal,
      );

      const last = { ...head.last, [from]: id };
      const [before, after] = [needed(head.packs), needed(packs)];
      const lost = new Set([...head.lost].filter((hash) => after.has(hash)));
      const sealed = await seal(hashesOf(packs), last, lost);
      const ids = (these: Set<string>, without: Set<string>) =>
        [...these].filter((hash) => !without.has(hash)).map(secrets.blobId);
      offering();
      const version = await service.putHead(
        head.version,
        sealed,
        ids(after, before),
        // An unread pack may still need any of these blobs, so the server has to keep them all meanwhile.
        unread('files') ? [] : ids(before, after),
        signal,
      );
      head = { version, packs, last, lost };
      for (const [hash, content] of bytes) await keep(hash, content);
      removeUnusedPacks();
    },
  };
}

const packOf = (store: Store, key: string) => `${store}.${crc32(toUtf8(key)) % PACKS}`;

function hashesOf(packs: ReadonlyMap<string, Pack>): Record<string, string> {
  return Object.fromEntries([...packs].map(([name, { hash }]) => [name, hash]));
}

async function readHead(secrets: Secrets, sealed: Buffer): Promise<Record<string, unknown>> {
  let content: Record<string, unknown>;
  try {
    content = fields(JSON.parse((await secrets.openHead(sealed)).toString()));
  } catch {
    throw new Trouble('damaged');
  }
  if (content.v !== VERSION) throw new Trouble('newer');
  return content;
}

/** The hashes of all blobs that these packs need: the packs themselves and the pieces of their files. */
function needed(packs: ReadonlyMap<string, Pack>): Set<string> {
  const hashes = new Set<string>();
  for (const [name, { hash, items }] of packs) {
    hashes.add(hash);
    // Only a file's `parts` are blobs. Other records may have a field of that name.
    if (!name.startsWith('files.')) continue;
    for (const { value } of items.values()) for (const part of list(value.parts)) hashes.add(text(part));
  }
  return hashes;
}

const zip = promisify<string, Buffer>(gzip);
const unzip = (bytes: Buffer) =>
  promisify<Buffer, object, Buffer>(gunzip)(bytes, { maxOutputLength: LARGEST_PACK });
