import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { gunzip, gzip } from 'node:zlib';
import { crc32 } from '../../base/core/crc32.js';
import { toUtf8 } from '../../base/core/bytes.js';
import { fields, list, text } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import { item, type Item, type Rec, type Store } from '../core/records.js';
import { atOnce } from './at_once.js';
import { digest, sha256, type Secrets } from './secrets.js';
import type { Service } from './service.js';
import { Trouble } from './trouble.js';

const VERSION = 1;
/** Records are packed into this many blobs a store: one new record sends one small blob. */
const PACKS = 64;
const LARGEST_PACK = 256 * 1024 * 1024;

interface Pack {
  hash: string;
  items: Map<string, Item>;
}

interface Head {
  version: number;
  packs: Map<string, Pack>;
  /** Each computer's last change. */
  last: Record<string, string>;
}

export type Sends = ReadonlyMap<Store, ReadonlyMap<string, Item | null>>;

export interface Room {
  readonly version: number;
  readonly last: Record<string, string>;
  items(store: Store): Map<string, Item>;
  /** Fetches what changed in the room; false when nothing did. */
  refresh(signal: AbortSignal): Promise<boolean>;
  /** Brings blobs there that the server lacks; a read that gives null leaves its blob out. */
  upload(blobs: ReadonlyMap<string, () => Promise<Uint8Array | null>>, signal: AbortSignal): Promise<void>;
  download(hash: string, signal: AbortSignal): Promise<Buffer>;
  /** Offers a head with these records changed; `offering` runs before anything of it can take effect. */
  send(changes: Sends, from: string, id: string, offering: () => void, signal: AbortSignal): Promise<void>;
}

/** The shared office as the server keeps it: packs of records under one head. */
export function openRoom(service: Service, secrets: Secrets, cacheDir: string): Room {
  let head: Head = { version: 0, packs: new Map(), last: {} };

  const cached = (hash: string) => join(cacheDir, hash);

  async function download(hash: string, signal: AbortSignal): Promise<Buffer> {
    const sealed = await service.blob(secrets.blobId(hash), signal);
    return secrets.openBlob(hash, sealed).catch(() => {
      throw new Trouble('damaged');
    });
  }

  async function packed(hash: string, signal: AbortSignal): Promise<Pack> {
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

  /** Half a file does no harm: its hash is checked when it is read. */
  async function keep(hash: string, bytes: Uint8Array): Promise<void> {
    try {
      await mkdir(cacheDir, { recursive: true });
      await writeFile(cached(hash), bytes);
    } catch {
      // It is fetched again when needed.
    }
  }

  function dropOldCopies(): void {
    const used = new Set([...head.packs.values()].map(({ hash }) => hash));
    try {
      for (const name of readdirSync(cacheDir)) if (!used.has(name)) rmSync(cached(name), { force: true });
    } catch {
      // there is no folder yet
    }
  }

  function items(store: Store): Map<string, Item> {
    const all = new Map<string, Item>();
    for (const [name, pack] of head.packs)
      if (name.startsWith(`${store}.`)) for (const [key, one] of pack.items) all.set(key, one);
    return all;
  }

  async function upload(
    blobs: ReadonlyMap<string, () => Promise<Uint8Array | null>>,
    signal: AbortSignal,
  ): Promise<void> {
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

  return {
    get version() {
      return head.version;
    },
    get last() {
      return head.last;
    },
    items,
    upload,
    download,

    async refresh(signal) {
      const found = await service.head(head.version, signal);
      if (!found) return false;
      if (found.version === 0) {
        head = { version: 0, packs: new Map(), last: {} };
        return true;
      }
      const told = await readHead(secrets, found.sealed);
      const known = new Map([...head.packs.values()].map((pack) => [pack.hash, pack]));
      const packs = new Map<string, Pack>();
      await atOnce(Object.entries(fields(told.packs)), async ([name, hash]) => {
        packs.set(name, known.get(text(hash)) ?? (await packed(text(hash), signal)));
      });
      const last = Object.fromEntries(
        Object.entries(fields(told.last)).map(([host, id]) => [host, text(id)]),
      );
      head = { version: found.version, packs, last };
      dropOldCopies();
      return true;
    },

    async send(changes, from, id, offering, signal) {
      const packs = new Map(head.packs);
      const touched = new Map<string, Map<string, Item>>();
      for (const [store, changed] of changes)
        for (const [key, one] of changed) {
          const name = `${store}.${crc32(toUtf8(key)) % PACKS}`;
          const records = touched.get(name) ?? new Map(packs.get(name)?.items);
          touched.set(name, records);
          if (one) records.set(key, one);
          else records.delete(key);
        }
      const bytes = new Map<string, Buffer>();
      for (const [name, records] of touched) {
        const content = Object.fromEntries([...records].map(([key, { value }]) => [key, value]));
        const packedUp = await zip(JSON.stringify(content));
        const hash = sha256(packedUp);
        bytes.set(hash, packedUp);
        if (records.size) packs.set(name, { hash, items: records });
        else packs.delete(name);
      }
      await upload(
        new Map([...bytes].map(([hash, content]) => [hash, () => Promise.resolve(content)])),
        signal,
      );

      const last = { ...head.last, [from]: id };
      const names = Object.fromEntries([...packs].map(([name, { hash }]) => [name, hash]));
      const sealed = await secrets.sealHead(Buffer.from(JSON.stringify({ v: VERSION, packs: names, last })));
      const [before, after] = [needed(head.packs), needed(packs)];
      const ids = (these: Set<string>, without: Set<string>) =>
        [...these].filter((hash) => !without.has(hash)).map(secrets.blobId);
      offering();
      const version = await service.putHead(
        head.version,
        sealed,
        ids(after, before),
        ids(before, after),
        signal,
      );
      head = { version, packs, last };
      for (const [hash, content] of bytes) await keep(hash, content);
      dropOldCopies();
    },
  };
}

async function readHead(secrets: Secrets, sealed: Buffer): Promise<Record<string, unknown>> {
  let told: Record<string, unknown>;
  try {
    told = fields(JSON.parse((await secrets.openHead(sealed)).toString()));
  } catch {
    throw new Trouble('damaged');
  }
  if (told.v !== VERSION) throw new Trouble('newer');
  return told;
}

/** Every blob that these packs need: themselves and the pieces of their files. */
function needed(packs: ReadonlyMap<string, Pack>): Set<string> {
  const hashes = new Set<string>();
  for (const { hash, items } of packs.values()) {
    hashes.add(hash);
    for (const { value } of items.values()) for (const part of list(value.parts)) hashes.add(text(part));
  }
  return hashes;
}

const zip = promisify<string, Buffer>(gzip);
const unzip = (bytes: Buffer) =>
  promisify<Buffer, object, Buffer>(gunzip)(bytes, { maxOutputLength: LARGEST_PACK });
