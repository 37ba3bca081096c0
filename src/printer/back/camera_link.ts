import type { ConnectionTarget } from './connection.js';
import type { Link } from './driver.js';
import { httpPicture, type Picture } from './http_call.js';
import { codeOf, UserError } from './user_error.js';

interface CameraLink {
  port: number;
  tls: boolean;
  path: string;
}

/** Where the web server passes on the first camera of its computer. The camera's own port is often closed to others. */
const FIRST_CAMERA = '/webcam/?action=snapshot';
const isFirst = ({ port, path }: CameraLink): boolean => port === 8080 || path.startsWith('/webcam/');

/** The path as a request needs it: `URL` has encoded the spaces that the owner may have typed. */
const pathOf = ({ pathname, search }: URL) => pathname + search;

/** Reads a camera link from the printer's settings. Null when it leads to another machine. */
export function sameHostLink(link: unknown, target: ConnectionTarget): CameraLink | null {
  if (typeof link !== 'string' || !link || link.length > 500) return null;
  const { host, ip, port, tls } = target;
  if (/^\/(?!\/)/.test(link)) return { port, tls, path: pathOf(new URL(`http://localhost${link}`)) };
  const url = URL.canParse(link) ? new URL(link) : null;
  if (!url || !['http:', 'https:'].includes(url.protocol) || url.username || url.password) return null;
  // In the printer's settings, "localhost" means the printer itself.
  const itself = [host, ip, 'localhost', '127.0.0.1', '::1'];
  if (!itself.includes(url.hostname.replace(/^\[|\]$/g, '').toLowerCase())) return null;
  const secure = url.protocol === 'https:';
  const linkPort = Number(url.port) || (secure ? 443 : 80);
  if (secure !== tls && linkPort !== port) return null;
  return { port: linkPort, tls: secure, path: pathOf(url) };
}

/** A picture from the first of the printer's camera links that gives one. */
export async function cameraPicture({ target, secret }: Link, links: readonly unknown[]): Promise<Picture> {
  const named = links.flatMap((link) => sameHostLink(link, target) ?? []);
  // Several printers may share a computer. If this one names another camera, the first camera shows another printer.
  const fallback = named.length === 0 || named.some(isFirst) ? [FIRST_CAMERA] : [];
  const found = [...links, ...fallback].flatMap((link) => {
    const camera = sameHostLink(link, target);
    // A link without a host belongs to the web server on port 80. We often talk to another service, as on port 7125.
    const web = camera && String(link).startsWith('/') && !target.tls && target.port !== 80;
    return camera ? [camera, ...(web ? [{ ...camera, port: 80 }] : [])] : [];
  });
  const different = found.filter(
    (camera, i) => found.findIndex((other) => JSON.stringify(other) === JSON.stringify(camera)) === i,
  );
  let failure: unknown = new UserError(
    'The camera is on another address. Only cameras on the printer itself can be shown.',
  );
  for (const { port, tls, path } of different.slice(0, 4)) {
    const isPrinterService = port === target.port && tls === target.tls;
    try {
      return await httpPicture(
        { ...target, port, tls, pin: isPrinterService ? target.pin : null },
        // Only the printer's own service may see the API key, not whatever else runs on that computer.
        { path, ...(isPrinterService && secret && { headers: { 'X-Api-Key': secret } }) },
      );
    } catch (error) {
      failure = isPrinterService ? error : new UserError(sorry(error));
    }
  }
  throw failure;
}

const sorry = (error: unknown) =>
  codeOf(error) === 'CERT_UNTRUSTED'
    ? "The camera uses its own security certificate on another port, so it can't be shown here."
    : "The camera didn't send a picture.";
