import { BlockList, isIP } from 'node:net';

// BlockList compares the address's number, so other spellings can't get past it, not even an IPv4 address inside an
// IPv6 one.
const LOCAL = new BlockList();
for (const [net, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.0.2.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['224.0.0.0', 3],
] as const)
  LOCAL.addSubnet(net, prefix, 'ipv4');
for (const [net, prefix] of [
  ['::', 96],
  // The next three ranges contain IPv4 addresses. A gateway may forward them to a local address.
  ['::ffff:0:0:0', 96],
  ['64:ff9b::', 32],
  ['2002::', 16],
  ['fc00::', 7],
  ['fe80::', 10],
  ['ff00::', 8],
] as const)
  LOCAL.addSubnet(net, prefix, 'ipv6');

/** Whether an IP address is local, private or otherwise not public. */
export function privateIp(address: string): boolean {
  const [plain] = address.split('%');
  const version = isIP(plain);
  return !version || LOCAL.check(plain, version === 4 ? 'ipv4' : 'ipv6');
}
