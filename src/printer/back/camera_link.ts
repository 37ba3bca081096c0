import type { ConnectionTarget } from './connection.js';
import type { Link } from './family.js';
import { httpPicture, type Picture } from './http_call.js';
import { codeOf, UserError } from './user_error.js';

interface CameraLink {
  port: number;
  tls: boolean;
  path: string;
}

/** How the web server hands on the first camera of its computer, which itself often talks to nobody else. */
const USUAL = '/webcam/?action=snapshot';
const isFirst = ({ port, path }: CameraLink): boolean => port === 8080 || path.startsWith('/webcam/');

/** As a request takes it: a link that somebody typed can hold a space. */
const pathOf = ({ pathname, search }: URL) => pathname + search;

/** A camera link as the printer names it, when it leads to the printer itself. */
export function sameHostLink(link: unknown, target: ConnectionTarget): CameraLink | null {
  if (typeof link !== 'string' || !link || link.length > 500) return null;
  const { host, ip, port, tls } = target;
  if (/^\/(?!\/)/.test(link)) return { port, tls, path: pathOf(new URL(`http://localhost${link}`)) };
  const url = URL.canParse(link) ? new URL(link) : null;
  if (!url || !['http:', 'https:'].includes(url.protocol) || url.username || url.password) return null;
  // "localhost" is the printer as the printer sees it.
  const itself = [host, ip, 'localhost', '127.0.0.1', '::1'];
  if (!itself.includes(url.hostname.replace(/^\[|\]$/g, '').toLowerCase())) return null;
  const secure = url.protocol === 'https:';
  const at = Number(url.port) || (secure ? 443 : 80);
  if (secure !== tls && at !== port) return null;
  return { port: at, tls: secure, path: pathOf(url) };
}

/** A picture from the first of the printer's camera links that gives one. */
export async function cameraPicture({ target, secret }: Link, links: readonly unknown[]): Promise<Picture> {
  const named = links.flatMap((link) => sameHostLink(link, target) ?? []);
  // Where printers share a computer, another one's camera must not stand in for a broken one.
  const usual = named.length === 0 || named.some(isFirst) ? [USUAL] : [];
  const found = [...links, ...usual].flatMap((link) => {
    const own = sameHostLink(link, target);
    // A path belongs to the web server, which is often not the service that we speak to.
    const web = own && String(link).startsWith('/') && !target.tls && target.port !== 80;
    return own ? [own, ...(web ? [{ ...own, port: 80 }] : [])] : [];
  });
  const different = found.filter(
    (one, i) => found.findIndex((other) => JSON.stringify(other) === JSON.stringify(one)) === i,
  );
  let failure: unknown = new UserError(
    'The camera is on another address. Only cameras on the printer itself can be shown.',
  );
  for (const { port, tls, path } of different.slice(0, 4)) {
    const own = port === target.port && tls === target.tls;
    try {
      return await httpPicture(
        { ...target, port, tls, pin: own ? target.pin : null },
        // The key is for the printer's own service, not for whatever else runs there.
        { path, ...(own && secret && { headers: { 'X-Api-Key': secret } }) },
      );
    } catch (error) {
      failure = own ? error : new UserError(sorry(error));
    }
  }
  throw failure;
}

const sorry = (error: unknown) =>
  codeOf(error) === 'CERT_UNTRUSTED'
    ? "The camera uses its own security certificate on another port, so it can't be shown here."
    : "The camera didn't send a picture.";
