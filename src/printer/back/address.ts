import { lookup } from 'node:dns/promises';
import { BlockList, isIP, isIPv4, isIPv6 } from 'node:net';
import { copied } from '../../base/core/unseen.js';
import { LIM } from './limits.js';
import { UserError } from './user_error.js';

interface Address {
  /** Lower case, without brackets and final dot. */
  host: string;
  port: number | null;
  /** Null when no scheme was typed. */
  tls: boolean | null;
}

const BAD_ADDR = "That doesn't look like a printer address. Type it like 192.168.1.50, or like octopi.local.";
const ONLY_ADDRESS = "Type just the printer's address, with nothing after it.";
const BAD_PORT = 'The port must be a number from 1 to 65535.';

const bad = () => new UserError(BAD_ADDR);

export function parseAddress(input: unknown): Address {
  const typed = copied(typeof input === 'number' ? String(input) : input);
  if (!typed) throw new UserError("Type your printer's address, like 192.168.1.50.");
  if (typed.length > 260 || /[\s\0-\x1f\x7f]/.test(typed)) throw bad();
  const { host, port, tls } = /^[a-z][a-z0-9+.-]*:\/\//i.test(typed) ? fromUrl(typed) : fromHost(typed);
  const name = host
    .replace(/^\[|\]$/g, '')
    .toLowerCase()
    .replace(/\.$/, '');
  if (!isHost(name) || isHalfAddress(name)) throw bad();
  const number = port ? Number(port) : null;
  if (number !== null && (number < 1 || number > 65_535)) throw new UserError(BAD_PORT);
  return { host: name, port: number, tls };
}

function fromUrl(typed: string) {
  const url = URL.canParse(typed) ? new URL(typed) : null;
  if (!url || !['http:', 'https:'].includes(url.protocol)) throw bad();
  if (url.username || url.password || url.pathname !== '/' || url.search || url.hash)
    throw new UserError(ONLY_ADDRESS);
  // `URL` completes "127.51" to 127.0.0.51, which the owner hardly means. Full-width digits are fine in a whole address.
  const shown = /^[^/]*\/\/([^/:]*)/.exec(typed)![1].normalize('NFKC').replace(/\.$/, '');
  if (isIPv4(url.hostname) && shown !== url.hostname) throw bad();
  return { host: url.hostname, port: url.port, tls: url.protocol === 'https:' };
}

function fromHost(typed: string) {
  const found =
    /^(\[[0-9a-f:.]+\])(?::(\d{1,5}))?$/i.exec(typed) ??
    /^([a-z0-9.-]+)(?::(\d{1,5}))?$/i.exec(typed) ??
    (isIPv6(typed) ? [typed, typed] : null);
  if (!found) throw bad();
  return { host: found[1], port: found[2], tls: null };
}

/** Systems accept "192.168.1" or "3232235777" as an address, but not as the one that the owner means. */
const isHalfAddress = (host: string) =>
  /(?:^|\.)(?:\d+|0x[\da-f]*)\.?$/i.test(host) && !isIP(host.replace(/\.$/, ''));

function isHost(host: string): boolean {
  const label = /^(?!-)[a-z0-9-]{1,63}(?<!-)$/;
  return isIP(host) !== 0 || (host.length <= 253 && host.split('.').every((part) => label.test(part)));
}

type AddressKind = 'blocked' | 'loopback' | 'private' | 'linklocal' | 'public';

const nets = (...ranges: string[]) => {
  const found = new BlockList();
  for (const range of ranges) {
    const [net, bits] = range.split('/');
    found.addSubnet(net, Number(bits), isIPv4(net) ? 'ipv4' : 'ipv6');
  }
  return found;
};

/** The address ranges of each kind. If an address is in several, the first kind counts. */
const NETS: readonly [AddressKind, BlockList][] = [
  ['blocked', nets('0.0.0.0/8', '224.0.0.0/3', '::/128', 'ff00::/8', '64:ff9b::/96')],
  ['loopback', nets('127.0.0.0/8', '::1/128')],
  ['private', nets('10.0.0.0/8', '172.16.0.0/12', '192.168.0.0/16', 'fc00::/7')],
  ['linklocal', nets('169.254.0.0/16', 'fe80::/10')],
];

export function ipKind(address: string): AddressKind {
  const ip = plainIp(address.replace(/%.*$/, ''));
  if (!isIP(ip)) return 'blocked';
  const family = isIPv4(ip) ? 'ipv4' : 'ipv6';
  return NETS.find(([, net]) => net.check(ip, family))?.[0] ?? 'public';
}

/** Turns an IPv4 address that is written as IPv6 back into IPv4: "::ffff:c0a8:101" is 192.168.1.1. */
function plainIp(ip: string): string {
  if (!isIPv6(ip)) return ip;
  const short = new URL(`http://[${ip}]`).hostname.slice(1, -1);
  const [, high, low] = /^::ffff:([0-9a-f]{1,4}):([0-9a-f]{1,4})$/.exec(short) ?? [];
  if (low === undefined) return short;
  const words = [high, low].map((word) => parseInt(word, 16));
  return words.flatMap((word) => [word >> 8, word & 255]).join('.');
}

const UNKNOWN = "Couldn't find a printer with that name. Try its number address (like 192.168.1.50).";
const OUTSIDE =
  'That address is outside your home network. Printers are only reached on your own network, unless you check "My printer is outside my home network".';

type Lookup = (host: string) => Promise<{ address: string }[]>;
const system: Lookup = (host) => lookup(host, { all: true, verbatim: true });

/**
 * Looks up a host name once. All connections of an operation then use the returned IP address. The name may lead to
 * several addresses. They are checked here, so that no call can reach a machine that isn't allowed.
 */
export async function resolveTarget(
  host: string,
  allowPublic: boolean,
  look: Lookup = system,
): Promise<{ ip: string; kind: AddressKind }> {
  const found = isIP(host) ? [host] : isHalfAddress(host) ? [] : await addresses(host, look);
  if (!found.length) throw new UserError(UNKNOWN);
  if (found.some((ip) => ipKind(ip) === 'blocked'))
    throw new UserError("That address can't be a printer. Check the number on the printer's screen.");
  // A name at home often has a public IPv6 address, too. It doesn't count, because the IPv4 address is used.
  const ipv4 = found.filter((ip) => isIPv4(ip));
  const usable = ipv4.length ? ipv4 : found;
  if (!allowPublic && usable.some((ip) => ipKind(ip) === 'public'))
    throw new UserError(OUTSIDE, { code: 'PUBLIC' });
  const [ip] = usable;
  return { ip: ip.replace(/^::ffff:(?=\d+\.)/i, ''), kind: ipKind(ip) };
}

async function addresses(host: string, look: Lookup): Promise<string[]> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<[]>((done) => (timer = setTimeout(() => done([]), LIM.lookupMs)));
  const found = await Promise.race([look(host).catch(() => []), late]);
  clearTimeout(timer);
  return found
    .map(({ address }) => address)
    .filter(Boolean)
    .slice(0, 16);
}
