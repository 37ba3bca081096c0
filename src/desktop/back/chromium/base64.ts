import type { Base64 } from '../../core/wire.js';

export const base64: Base64 = {
  from: (text) => new Uint8Array(Buffer.from(text, 'base64')),
  to: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
};
