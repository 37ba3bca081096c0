import { createHash, createHmac, hkdfSync, randomBytes, webcrypto } from 'node:crypto';

const NONCE = 12;

/** Everything that follows from the sync code. The code itself never leaves the computer. */
export interface Secrets {
  /** The room's name on the server: the credential's hash, so that the server can check one by the other. */
  room: string;
  credential: string;
  /** A blob's name there, from its content's hash. */
  blobId: (hash: string) => string;
  /** A blob is sealed with a key of its own, made from its content: the same content gives the same blob. */
  sealBlob(hash: string, plain: Uint8Array): Promise<Buffer>;
  openBlob(hash: string, sealed: Uint8Array): Promise<Buffer>;
  sealHead(plain: Uint8Array): Promise<Buffer>;
  openHead(sealed: Uint8Array): Promise<Buffer>;
}

export function secretsOf(code: string): Secrets {
  const derive = (purpose: string) => Buffer.from(hkdfSync('sha256', code, 'pelmora sync 1', purpose, 32));
  const credential = derive('credential').toString('base64url');
  const [names, blobs, heads] = [derive('names'), derive('blobs'), derive('heads')];
  const blobKey = (hash: string) => createHmac('sha256', blobs).update(hash).digest();
  // Used once per key, so it need not differ.
  const still = Buffer.alloc(NONCE);

  return {
    credential,
    room: sha256(credential),
    blobId: (hash) => createHmac('sha256', names).update(hash).digest('hex'),
    sealBlob: (hash, plain) => crypt('encrypt', blobKey(hash), still, plain),
    openBlob: (hash, sealed) => crypt('decrypt', blobKey(hash), still, sealed),
    async sealHead(plain) {
      const nonce = randomBytes(NONCE);
      return Buffer.concat([nonce, await crypt('encrypt', heads, nonce, plain)]);
    },
    openHead: (sealed) => crypt('decrypt', heads, sealed.subarray(0, NONCE), sealed.subarray(NONCE)),
  };
}

export function sha256(data: string | Uint8Array): string {
  return createHash('sha256').update(data).digest('hex');
}

/** Off the main thread: pieces are large. */
async function crypt(
  way: 'encrypt' | 'decrypt',
  key: Buffer,
  iv: Uint8Array,
  data: Uint8Array,
): Promise<Buffer> {
  const ready = await webcrypto.subtle.importKey('raw', key, 'AES-GCM', false, [way]);
  return Buffer.from(await webcrypto.subtle[way]({ name: 'AES-GCM', iv }, ready, data));
}

/** Enough to tell two values apart. */
export function digest(text: string): string {
  return sha256(text).slice(0, 24);
}
