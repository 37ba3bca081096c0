import { connect as connectPlain, isIP, type Socket } from 'node:net';
import { connect as connectTls, type TLSSocket } from 'node:tls';
import { isMac } from '../../base/back/platform.js';
import { LIM } from './limits.js';
import { UserError } from './user_error.js';

/** Where one operation on a printer connects to. All its sockets use the same IP address, which was checked. */
export interface ConnectionTarget {
  /** The host name or address as saved, for the certificate and the HTTP header "Host". */
  host: string;
  ip: string;
  port: number;
  tls: boolean;
  /** The fingerprint of the certificate that the owner trusts. No other certificate is accepted then. */
  pin: string | null;
}

export const stopped = () => new UserError('Stopped.', { code: 'ABORT' });
export const dropped = () =>
  new UserError('The connection to the printer dropped. Try again.', { code: 'NET' });
export const late = () => new UserError('The printer took too long to answer.', { code: 'TIMEOUT' });
const silent = () =>
  new UserError("The printer didn't answer. Check it's on and connected to your network.", {
    code: 'TIMEOUT',
  });

interface Options {
  secure?: boolean;
  pin?: string | null;
  /** The TLS session of the FTPS control connection. Some printers refuse a data connection that doesn't resume it. */
  session?: Buffer;
  connectMs?: number;
  signal?: AbortSignal;
}

/** Opens a connection and checks the certificate first, so that no secret is ever sent to the wrong machine. */
export async function openSocket(
  { host, ip }: Pick<ConnectionTarget, 'host' | 'ip'>,
  port: number,
  { secure = false, pin, session, connectMs = LIM.connectMs, signal }: Options = {},
): Promise<Socket> {
  if (signal?.aborted) throw stopped();
  const socket = secure
    ? connectTls({
        host: ip,
        port,
        servername: isIP(host) ? '' : host,
        session,
        minVersion: 'TLSv1.2',
        // `checkCertificate` decides instead: printers sign their own certificates, which the owner can trust.
        rejectUnauthorized: false,
      })
    : connectPlain({ host: ip, port });
  let timer: NodeJS.Timeout | undefined;
  const stop = () => socket.destroy(stopped());
  signal?.addEventListener('abort', stop);
  try {
    await new Promise<void>((done, fail) => {
      timer = setTimeout(() => fail(silent()), connectMs);
      socket.once(secure ? 'secureConnect' : 'connect', () => done());
      socket.once('close', () => fail(dropped()));
      // This listener stays: an error event that nobody listens to would end the application.
      socket.on('error', (error) => fail(connectError(error)));
    });
    if (secure) checkCertificate(socket as TLSSocket, pin);
    return socket.setNoDelay();
  } catch (error) {
    socket.destroy();
    throw error;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', stop);
  }
}

function connectError(error: NodeJS.ErrnoException): UserError {
  if (error instanceof UserError) return error;
  const { code = '' } = error;
  // macOS answers this way when it doesn't let an application use the local network.
  if (code === 'EHOSTUNREACH' && isMac())
    return new UserError(
      "Your Mac found no way to the printer. Check that it's on. If it is, open System Settings › Privacy & Security › Local Network, turn on Pelmora, then try again.",
      { code },
    );
  const sentence =
    code === 'ECONNREFUSED'
      ? 'The printer refused the connection. Check the address (and that the service is turned on).'
      : code.startsWith('ERR_SSL')
        ? "That address doesn't take secure (https) connections. Check its port or, at home, type it with http:// in front."
        : "Couldn't connect to the printer. Check the address and that it's on.";
  return new UserError(sentence, { code });
}

function checkCertificate(socket: TLSSocket, pin?: string | null): void {
  // Only the printer whose certificate was checked on the control connection can resume its session.
  if (socket.isSessionReused()) return;
  const fp = socket.getPeerCertificate().fingerprint256 ?? '';
  if (pin && fp !== pin)
    throw new UserError(
      "The printer's security certificate changed since you trusted it. If the printer was reset or replaced, remove it here and add it again.",
      { code: 'CERT_CHANGED' },
    );
  if (!pin && !socket.authorized)
    throw new UserError(
      'This printer uses its own security certificate. Check the code and trust it to continue.',
      { code: 'CERT_UNTRUSTED', fp },
    );
}
