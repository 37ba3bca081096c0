import { qrPicture as picture } from '../../base/back/qr_picture.js';

/** The largest QR code holds 2,953 bytes. */
const MOST_BYTES = 2900;

export const fitsQr = (link: string): boolean => Buffer.byteLength(link) <= MOST_BYTES;

/**
 * Draws the link as a PNG, `width` pixels wide. Without `width` each module of the code is one pixel, and the page
 * enlarges it.
 */
export const qrPicture = (link: string, width?: number): Uint8Array =>
  picture(link, { width, quiet: 4, ecc: 'L' });
