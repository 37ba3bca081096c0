import { session } from 'electron';
import tls from 'node:tls';
import { Worker } from 'node:worker_threads';
import { useProxy } from '../../../base/back/proxy.js';

/** Any address outside: few networks have more than one way out. */
const OUTSIDE = 'https://api.openai.com/';
const LOOK_AGAIN = 60_000;

/** Newer than the types of the oldest Node.js that Pelmora runs on. */
export type Node24 = typeof tls & {
  getCACertificates?(of: 'default' | 'system'): string[];
  setDefaultCACertificates?(all: string[]): void;
};

/**
 * An antivirus that looks into HTTPS, or a company's network, signs with a certificate that only the system knows:
 * without it every request fails while the browser works.
 */
export function trustSystemCertificates(): void {
  const reader = new Worker(new URL('./certificates_worker.js', import.meta.url));
  reader.unref();
  reader.on('message', (system: string[]) => {
    const node = tls as Node24;
    const known = node.getCACertificates?.('default') ?? [];
    if (system.some((one) => !known.includes(one))) node.setDefaultCACertificates?.([...known, ...system]);
  });
  reader.on('error', (error) => console.error('The system’s certificates could not be read:', error));
}

/** Requests take the way that the browser takes. A laptop moves between networks. */
export function followSystemProxy(): void {
  const look = () =>
    session.defaultSession.resolveProxy(OUTSIDE).then(
      (rules) => useProxy(proxyOf(rules)),
      () => {},
    );
  void look();
  setInterval(() => void look(), LOOK_AGAIN).unref();
}

/** The first of "PROXY office:8080; DIRECT", as an address. */
function proxyOf(rules: string): string {
  const [, kind, host] = /^\s*(PROXY|HTTPS) ([^;\s]+)/.exec(rules) ?? [];
  return host ? `${kind === 'HTTPS' ? 'https' : 'http'}://${host}` : '';
}
