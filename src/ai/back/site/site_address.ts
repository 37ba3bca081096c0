import { lookup } from 'node:dns/promises';
import type { LookupAddress, LookupOptions } from 'node:dns';
import { PlainError } from '../../../base/core/plain_error.js';
import { copied } from '../../../base/core/unseen.js';
import { privateIp } from './public_ip.js';

const PUBLIC_ONLY = 'Use your public website address, like https://www.yourbusiness.com.';
const LOCAL_NAME = /^(127\.|10\.|0\.|192\.168\.|169\.254\.|172\.(1[6-9]|2\d|3[01])\.)|\.local$|:|^[^.]*$/;

/** No such name, as far as this network tells. */
export class NotFound extends PlainError {}

export type Resolve = (host: string) => Promise<LookupAddress[]>;

export const resolve: Resolve = (host) => lookup(host, { all: true, verbatim: false });

/** The address as the owner typed it, made whole. `local` allows addresses of this computer and its network. */
export function normalize(typed: string, local: boolean): URL {
  const address = copied(typed);
  if (!address) throw new PlainError('Type your website address first.');
  return checkUrl(/^https?:\/\//i.test(address) ? address : `https://${address}`, local);
}

/** Tested again at every redirect, which is followed from `from`. */
export function checkUrl(address: string, local: boolean, from?: URL): URL {
  const url = URL.canParse(address, from?.href) ? new URL(address, from) : null;
  if (!url || !['http:', 'https:'].includes(url.protocol))
    throw new PlainError("That doesn't look like a website address.");
  if (!local && LOCAL_NAME.test(url.hostname)) throw new PlainError(PUBLIC_ONLY);
  return url;
}

/** Finds a host, refusing one that leads anywhere but the public internet. */
export async function findHost(host: string, local: boolean, resolve: Resolve): Promise<LookupAddress[]> {
  let found;
  try {
    found = await resolve(host);
  } catch {
    throw new NotFound("Couldn't find that website. Check the address.");
  }
  if (!found.length || (!local && found.some(({ address }) => privateIp(address))))
    throw new PlainError(PUBLIC_ONLY);
  return found;
}

/**
 * The look-up that the connection itself makes: between a test beforehand and the connection, a name could be
 * switched to a local address.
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
