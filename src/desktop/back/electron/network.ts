import { session } from 'electron';
import tls from 'node:tls';
import { Worker } from 'node:worker_threads';
import { useProxy } from '../../../base/back/proxy.js';

/**
 * An address on the internet, for finding the proxy. Any one will do, because few networks have more than one proxy.
 */
const OUTSIDE = 'https://api.openai.com/';
const CHECK_EVERY = 60_000;

/** Functions that are newer than the types of the oldest Node.js that Pelmora runs on. */
export type Node24 = typeof tls & {
  getCACertificates?(of: 'default' | 'system'): string[];
  setDefaultCACertificates?(all: string[]): void;
};

/**
 * Makes Node trust the certificates that the operating system trusts. An antivirus or a company network that inspects
 * HTTPS uses a certificate that only the system knows. Without it, every request would fail, although the browser
 * works.
 */
export function trustSystemCertificates(): void {
  const reader = new Worker(new URL('./certificates_worker.js', import.meta.url));
  reader.unref();
  reader.on('message', (system: string[]) => {
    const node = tls as Node24;
    const known = node.getCACertificates?.('default') ?? [];
    if (system.some((certificate) => !known.includes(certificate)))
      node.setDefaultCACertificates?.([...known, ...system]);
  });
  reader.on('error', (error) => console.error('The system’s certificates could not be read:', error));
}

/**
 * Makes requests use the same proxy as the browser. It is checked every minute, because a laptop moves between
 * networks.
 */
export function followSystemProxy(): void {
  const check = () =>
    session.defaultSession.resolveProxy(OUTSIDE).then(
      (rules) => useProxy(proxyOf(rules)),
      () => {},
    );
  void check();
  setInterval(() => void check(), CHECK_EVERY).unref();
}

/** Returns the address of the first proxy in a rule such as "PROXY office:8080; DIRECT", or '' if there is none. */
function proxyOf(rules: string): string {
  const [, kind, host] = /^\s*(PROXY|HTTPS) ([^;\s]+)/.exec(rules) ?? [];
  return host ? `${kind === 'HTTPS' ? 'https' : 'http'}://${host}` : '';
}
