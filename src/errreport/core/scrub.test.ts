import { expect, test } from 'vitest';
import { scrubFrame, scrubText } from './scrub.js';
import { cpuTime } from '../../base/fixtures/cpu_time.js';

const env = {
  user: 'ann.lee',
  host: 'ANNS-PC',
  exact: ['q7mkz4ab9x', 'q7mkz-4ab9x'],
  known: new Set(['vault.js', 'bridge.py', 'window-EADLLSMZ.js']),
};
// Put together from parts, so that secret scanners don't take these samples for real keys.
const key = ['sk', 'ant', 'api03', 'Zq81xk_22'].join('-');
const google = `AI${'za'}SyD-${'x1Y2'.repeat(8)}`;
const jwt = `ey${'J'}hbGciOiJI.eyJzdWIiOiIx.abc-def`;

test.each([
  // Text that describes the failure is kept.
  ['Saving took 12:30:45 and failed', 'Saving took 12:30:45 and failed'],
  [
    "Cannot read properties of undefined (reading 'items')",
    "Cannot read properties of undefined (reading 'items')",
  ],
  ['Chromium 156.0.8078.159 took 1234.5678 ms', 'Chromium 156.0.8078.159 took 1234.5678 ms'],
  ["No module named 'numpy'", "No module named 'numpy'"],
  ["Unexpected token '}'", "Unexpected token '}'"],
  ['at C:\\Program Files\\Pelmora\\vault.js:20:3', 'at vault.js:20:3'],
  ['at https://pelmora.test/shared/window-EADLLSMZ.js:7:21', 'at window.js:7:21'],
  ['in file:///home/x/dist/vault.js:20', 'in vault.js:20'],
  ['fetch https://api.openai.com/v1/x?key=1 failed', 'fetch https://api.openai.com failed'],

  // Text that says something about the owner is removed.
  ['open C:\\Users\\Ann Lee\\My client.docx failed for good', 'open <path>'],
  ["open '/home/ann/client's letter.txt'", "open '<path>'"],
  ['/var/a/b /var/c/d', '<path> <path>'],
  ['Documents/Pelmora/Models/dragon for Bob', '<path>'],
  ['\\\\nas\\share\\x, then', '<path>, then'],
  ['PROGRA~1 is short', '<path> is short'],
  ['mail ann@bakery.co.uk or ann%40x.de', 'mail <email> or <email>'],
  [`key ${key} refused`, 'key <key> refused'],
  [`${google} ${jwt}`, '<key> <secret>'],
  ['Authorization=abc def', 'Authorization=<secret> def'],
  ['the password is hunter2, sorry', 'the password <secret>, sorry'],
  ['Bearer abc.def', 'Bearer <secret>'],
  ['WIFI:S:Home;P:12345;;\nnext', '<wifi>\nnext'],
  ['code Q7MKZ-4AB9X and q7mkz4ab9x', 'code <private> and <private>'],
  ['user Ann.Lee on anns-pc', 'user <user> on <pc>'],
  ['connect ECONNREFUSED printer7 now', 'connect ECONNREFUSED <host> now'],
  ['getaddrinfo ENOTFOUND my.box', 'getaddrinfo ENOTFOUND <host>'],
  ['at nas.local, annsbakery.com and x.com/a?b', 'at <host>, <host> and <url>'],
  ['see https://user:pw@annsbakery.com/x.', 'see <url>'],
  ['model claude-sonnet-4 or gpt4o or o3-mini', 'model <model> or <model> or <model>'],
  ['192.168.0.7 fe80::1ff:fe23 00:1B:44:11:3A:B7', '<ip> <ip> <ip>'],
  ['printer 01P00A123456789', 'printer <serial>'],
  ['id deadbeef0123', 'id <hex>'],
  ['blob Zm9vYmFyMTIzNDU2Nzg5MA', 'blob <secret>'],
  ['call +1 (555) 123-4567.', 'call <n>.'],
  ['call 555.123.4567, +49.30.1234567 or 0171.2345678.', 'call <n>, <n> or <n>.'],
  ['access code: 1234abcd', 'access code: <secret>'],
  ['„Dear Bob“ and »dear« and «dear» or «Bob»', '„<text>“ and »<text>« and «<text>» or «<text>»'],
  ['Phone:5551234567', 'Phone:<n>'],
  ['order 12345678.', 'order <n>.'],
  ['task \'Write to Bob\' and "dear" and “dear”', `task '<text>' and "<text>" and “<text>”`],
  [`bad "${'Dear Bob, '.repeat(60)}" end`, 'bad "<text>" end'],
  [`bad "${'Dear Bob, '.repeat(60)}`, 'bad "<text>'],
  ['zero\u200bwidth\0and\ttab', 'zero width and tab'],
])('scrubs %j', (text, expected) => {
  expect(scrubText(text, env)).toBe(expected);
});

test.each([
  ['at Vault.read (file:///C:/Users/ann/vault.js:20:3)', 'at Vault.read (vault.js:20:3)'],
  ['at async Promise.all (index 0)', 'at async Promise.all (index 0)'],
  ['at /home/ann/x/vault.js:1:2', 'at vault.js:1:2'],
  ['at sk_abcdefgh12 (vault.js:1:2)', 'at <key> (vault.js:1:2)'],
])('scrubs the stack line %j', (line, expected) => {
  expect(scrubFrame(line, env)).toBe(expected);
});

test('private text is removed wherever it appears', () => {
  const secrets = [
    key,
    google,
    jwt,
    'maria.gomez@example.org',
    'C:\\Users\\gomez\\secret plan.txt',
    '/Users/gomez/plan',
    '/home/gomez/plan',
    '+34 600 123 456',
    '"Write a letter to gomez"',
    'https://gomez.example/x',
    'gomez.com',
  ];
  const frames = ['', 'Error: ', '(', 'open ', 'a,b:', 'x=', '\n', '"', 'failed with: ', '→'];
  const ends = ['', ' ', ')', '.', ',', '\n', ' (code 5)', '"', '!', ';'];
  for (const secret of secrets)
    for (const start of frames)
      for (const end of ends) {
        const text = scrubText(start + secret + end, env);
        expect(text, start + secret + end).not.toMatch(/gomez|Zq81|x1Y2|hbGci|600|123|letter/);
      }
});

test('no text makes scrubbing slow', () => {
  const pieces =
    `'a |'|"|/a|/|\\|\\a\\|a.|a-|1 |1|:|a:|::1 | |\t|<|@|a@a.|key |key=|c:\\ |home/ |https://|-----BEGIN A-----|eyJ|sk-|é|(|o1-|„|»a|1.|12.`.split(
      '|',
    );
  for (const piece of pieces) {
    const text = piece.repeat(20_000 / piece.length);
    expect(
      cpuTime(() => void scrubText(text, env)),
      JSON.stringify(piece),
    ).toBeLessThan(500);
  }
});
