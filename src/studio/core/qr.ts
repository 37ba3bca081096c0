import { encode } from 'uqr';
import { PlainError } from '../../base/core/plain_error.js';
import { copied, UNSEEN } from '../../base/core/unseen.js';
import type { Values } from './values.js';

const text = (value: unknown) => String(value ?? '').trim();

/** Returns the text that a phone reads from the QR code. */
export function qrPayload(values: Values): string {
  if (values.qr_kind === 'wifi') return wifi(values);
  if (values.qr_kind === 'text') return text(values.qr_text) || refuse('Type the text for the code.');
  return link(copied(values.url) || refuse('Type the link the code should open.'));
}

function wifi({ ssid, password, wifi_security }: Values): string {
  const security = ['WPA', 'WEP', 'nopass'].find((one) => one === wifi_security) ?? 'WPA';
  const name = text(ssid) || refuse('Type the Wi-Fi name.');
  const open = security === 'nopass';
  // Not trimmed, because a password may begin or end with a space.
  const secret = open
    ? ''
    : String(password ?? '').replace(UNSEEN, '') || refuse('Type the Wi-Fi password, or pick No password.');
  const escaped = (part: string) => part.replace(/[\\;,:"]/g, '\\$&');
  return `WIFI:T:${security};S:${escaped(name)};P:${escaped(secret)};;`;
}

const EMAIL = /^(?:mailto:)?([^\s@/:]+@[^\s@/:]+\.[^\s@/:]+)$/i;

function link(typed: string): string {
  // As an ordinary link, an email address would open the website after its "@".
  const email = EMAIL.exec(typed)?.[1];
  if (email) return `mailto:${email}`;
  const url = /^https?:\/\//i.test(typed) ? typed : `https://${typed.replace(/^\/+/, '')}`;
  const host = URL.canParse(url) ? new URL(url).hostname : '';
  if (/\s/.test(url) || !(host.includes('.') || host === 'localhost'))
    refuse("That link doesn't look right. Check it, for example: mybakery.com/menu");
  return url;
}

interface QrCode {
  /** Modules (the small squares) per side. */
  size: number;
  /** Row by row from the top left, "1" for dark, without the quiet zone. */
  bits: string;
}

export function makeQr(values: Values): QrCode {
  const payload = qrPayload(values);
  try {
    const { size, data } = encode(payload, { ecc: 'M', border: 0 });
    return { size, bits: data.flat().map(Number).join('') };
  } catch {
    return refuse("That's too much for one QR code. Use a shorter link or text.");
  }
}

function refuse(sentence: string): never {
  throw new PlainError(sentence);
}
