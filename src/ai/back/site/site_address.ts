import { lookup } from 'node:dns/promises';
import type { LookupAddress, LookupOptions } from 'node:dns';
import { PlainError } from '../../../base/core/plain_error.js';
import { copied } from '../../../base/core/unseen.js';
import { privateIp } from './public_ip.js';

const PUBLIC_ONLY = 'Use your public website address, like https://www.yourbusiness.com.';
const LOCAL_NAME = /^(127\.|10\.|0\.|192\.168\.|169\.254\.|172\.(1[6-9]|2\d|3[01])\.)|\.local$|:|^[^.]*$/;

/** The network's DNS doesn't know the host name. */
export class NotFound extends PlainError {}

export type Resolve = (host: string) => Promise<LookupAddress[]>;

export const resolve: Resolve = (host) => lookup(host, { all: true, verbatim: false });

/**
 * Turns what the owner typed, such as "yourshop.com", into a URL. `local` allows addresses of this computer and its
 * network.
 */
export function normalize(typed: string, local: boolean): URL {
  const address = copied(typed);
  if (!address) throw new PlainError('Type your website address first.');
  return checkUrl(/^https?:\/\//i.test(address) ? address : `https://${address}`, local);
}

/**
 * Throws if the address isn't that of a public website. Also called for each redirect, with the redirecting page as
 * `from`.
 */
export function checkUrl(address: string, local: boolean, from?: URL): URL {
  const url = URL.canParse(address, from?.href) ? new URL(address, from) : null;
  if (!url || !['http:', 'https:'].includes(url.protocol))
    throw new PlainError("That doesn't look like a website address.");
  if (!local && LOCAL_NAME.test(url.hostname)) throw new PlainError(PUBLIC_ONLY);
  return url;
}

/** Resolves a host name. Throws if one of its addresses isn't on the public internet. */
export async function findHost(host: string, local: boolean, resolve: Resolve): Promise<LookupAddress[]> {
  let addresses;
  try {
    addresses = await resolve(host);
  } catch {
    throw new NotFound("Couldn't find that website. Check the address.");
  }
  if (!addresses.length || (!local && addresses.some(({ address }) => privateIp(address))))
    throw new PlainError(PUBLIC_ONLY);
  return addresses;
}

/**
 * Creates the DNS lookup for the connection itself. A check before the connection isn't enough, because the name
 * could be switched to a local address in between.
 */
export function connectionLookup(local: boolean, resolve: Resolve) {
  return (
    host: string,
    { all }: LookupOptions,
    done: (error: Error | null, address: string | LookupAddress[], family?: number) => void,
  ): void => {
    findHost(host, local, resolve).then(
      (found) => (all ? done(null, found) : done(null, found[0].address, found[0].family)),
      (error: Error) => done(error, ''),
    );
  };
}
