import type { Base64 } from '../core/wire.js';

/** Newer browsers can do this themselves, ten times as fast. */
interface Native {
  toBase64?(): string;
}
const Bytes = Uint8Array as unknown as { fromBase64?(text: string): Uint8Array };

export const base64: Base64 = {
  from(text) {
    if (Bytes.fromBase64) return Bytes.fromBase64(text);
    const raw = atob(text);
    const bytes = new Uint8Array(raw.length);
    for (let i = 0; i < raw.length; i++) bytes[i] = raw.charCodeAt(i);
    return bytes;
  },
  to(bytes) {
    const native = (bytes as Native).toBase64?.();
    if (native !== undefined) return native;
    let raw = '';
    for (let i = 0; i < bytes.length; i += 8192) raw += String.fromCharCode(...bytes.subarray(i, i + 8192));
    return btoa(raw);
  },
};
