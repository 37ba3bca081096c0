import { createHash, createHmac, hkdfSync, randomBytes, webcrypto } from 'node:crypto';

const NONCE = 12;

/** Everything that is derived from the sync code. The code itself is never sent. */
export interface Secrets {
  /**
   * The room's name on the server. It's the hash of the credential, so the server can check a credential
   * without accounts.
   */
  room: string;
  credential: string;
  /** A blob's name on the server, made from the hash of its content. */
  blobId: (hash: string) => string;
  /** Encrypts a blob with a key made from its content, so that the same content always gives the same blob. */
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
  // A nonce must never be used twice with the same key. Each blob has a key of its own, so this one can be constant.
  const constantNonce = Buffer.alloc(NONCE);

  return {
    credential,
    room: sha256(credential),
    blobId: (hash) => createHmac('sha256', names).update(hash).digest('hex'),
    sealBlob: (hash, plain) => crypt('encrypt', blobKey(hash), constantNonce, plain),
    openBlob: (hash, sealed) => crypt('decrypt', blobKey(hash), constantNonce, sealed),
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

/** Encrypts or decrypts without blocking the main thread, because pieces of files are large. */
async function crypt(
  way: 'encrypt' | 'decrypt',
  key: Buffer,
  iv: Uint8Array,
  data: Uint8Array,
): Promise<Buffer> {
  const importedKey = await webcrypto.subtle.importKey('raw', key, 'AES-GCM', false, [way]);
  return Buffer.from(await webcrypto.subtle[way]({ name: 'AES-GCM', iv }, importedKey, data));
}

/** A fingerprint, long enough that two different values never share one. */
export function digest(text: string): string {
  return sha256(text).slice(0, 24);
}
