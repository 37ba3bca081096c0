import { describe, expect, test } from 'vitest';
import { ipKind, parseAddress, resolveTarget } from './address.js';

const BAD = "That doesn't look like a printer address.";
const ONLY = "Type just the printer's address, with nothing after it.";
const PORT = 'The port must be a number from 1 to 65535.';

test.each([
  ['HTTP://192.168.1.50/', '192.168.1.50', null, false],
  ['https://１92.168.1.50', '192.168.1.50', null, true],
  ['https://192.168.1.50:443', '192.168.1.50', null, true],
  [' OctoPi.Local. ', 'octopi.local', null, null],
  ['\u200e192.168.1.50\u200b', '192.168.1.50', null, null],
  ['[fe80::1]:81', 'fe80::1', 81, null],
  ['fe80::1', 'fe80::1', null, null],
  ['voron.local:7125', 'voron.local', 7125, null],
])('%s is understood', (typed, host, port, tls) => {
  expect(parseAddress(typed)).toEqual({ host, port, tls });
});

test.each([
  ['', "Type your printer's address, like 192.168.1.50."],
  [['x'], "Type your printer's address, like 192.168.1.50."],
  ['192.168.1.50:0', PORT],
  ['192.168.1.50:65536', PORT],
  ['ftp://192.168.1.50', BAD],
  ['3232235777', BAD],
  ['0Xc0a80101', BAD],
  ['my printer', BAD],
  ['https://１２７.51', BAD],
  ['https://192。168。1', BAD],
  ['https://127.%35', BAD],
  ['-octopi.local', BAD],
  ['a'.repeat(64), BAD],
  ['http://me@octopi.local', ONLY],
  ['http://octopi.local/api', ONLY],
])('%s is refused with its own sentence', (typed, sentence) => {
  expect(() => parseAddress(typed)).toThrow(sentence);
});

test.each([
  ['::ffff:c0a8:101', 'private'],
  ['::ffff:192.168.1.1', 'private'],
  ['::ffff:8.8.8.8', 'public'],
  ['127.0.0.2', 'loopback'],
  ['0.0.0.0', 'blocked'],
  ['255.255.255.255', 'blocked'],
  ['::', 'blocked'],
  ['ff02::1', 'blocked'],
  ['64:ff9b::808:808', 'blocked'],
  ['fe80::1%3', 'linklocal'],
  ['172.32.0.1', 'public'],
  ['203.0.113.7', 'public'],
  ['printer', 'blocked'],
])('%s is %s', (ip, kind) => {
  expect(ipKind(ip)).toBe(kind);
});

describe('a name', () => {
  const named =
    (...found: string[]) =>
    async () =>
      found.map((address) => ({ address }));

  test('leads to its IPv4 address, if it has one', async () => {
    const look = named('fd00::5', '2003:e5::5', '192.168.1.5');
    expect(await resolveTarget('voron.local', false, look)).toEqual({ ip: '192.168.1.5', kind: 'private' });
  });
  test('that also leads to an address outside is refused, unless the owner allowed it', async () => {
    const look = named('192.168.1.5', '203.0.113.7');
    await expect(resolveTarget('x.example', false, look)).rejects.toMatchObject({ code: 'PUBLIC' });
    expect(await resolveTarget('x.example', true, look)).toMatchObject({ ip: '192.168.1.5' });
  });
  test.each([[['192.168.1.5', '0.0.0.0']], [[]]])("that leads to %j can't be a printer", async (found) => {
    await expect(resolveTarget('x.example', true, named(...found))).rejects.toThrow(
      /That address|Couldn't find/,
    );
  });
});
