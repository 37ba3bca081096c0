import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { gzipSync } from 'node:zlib';
import { afterEach, describe, expect, it } from 'vitest';
import { textOf } from './html_text.js';
import { privateIp } from './public_ip.js';
import { hasText, parse, readSite } from './site_reader.js';
import { cpuTime } from '../../../base/fixtures/cpu_time.js';

const close: (() => void)[] = [];
afterEach(() => close.splice(0).forEach((end) => end()));

type Site = Record<string, string | RequestListener>;

/** Starts a website on this computer. Returns its address and the paths that were requested. */
async function website(site: Site) {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(request.url ?? '');
    const page = site[request.url ?? ''];
    if (typeof page === 'function') return page(request, response);
    response.writeHead(page === undefined ? 404 : 200, { 'content-type': 'text/html' }).end(page);
  });
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  close.push(() => (server.close(), server.closeAllConnections()));
  return { host: `127.0.0.1:${(server.address() as AddressInfo).port}`, asked };
}

const read = (address: string, options = {}) => readSite(address, { local: true, ...options });
const redirect =
  (to: string, status = 302): RequestListener =>
  (_request, response) =>
    response.writeHead(status, { location: to }).end();

describe('reading a website', () => {
  it('reads the home page, then each page with details once, beginning with the contact page', async () => {
    const links = [
      '/about-us',
      "/services'",
      '/about-us?lang=en',
      '/crew',
      '/contact#map',
      '/contact',
      '/pricing',
    ];
    const { host, asked } = await website({
      '/': `<a href="https://elsewhere.test/about">x</a>${links.map((to) => `<a class=a href="${to.replace("'", '')}">x</a>`).join('')}Hello`,
      '/about-us': 'We are two',
      '/services': (_request, response) => response.writeHead(500).end(),
      '/contact': 'Call us',
      '/pricing': 'From $20',
    });
    const text = await read(`http://${host}`);
    expect(asked).toEqual(['/', '/contact', '/pricing', '/about-us', '/services']);
    expect(text).toMatch(/^Website pages:\n\n\n=== http:\/\/127\.0\.0\.1:\d+\/ ===\n/);
    expect(text.match(/(?<====\n).*/g)).toEqual([
      expect.stringContaining('Hello'),
      'Call us',
      'From $20',
      'We are two',
    ]);
    expect(hasText(text)).toBe(false);
  });

  it('also recognizes a page with details by the text of its link', async () => {
    const { host, asked } = await website({
      '/': '<a href="/blog"><img src="x"></a><a href="/p/7" class="b">\n<b>What we charge</b></a> <a href="/get-in-touch#form">Write</a>',
    });
    await read(`http://${host}`);
    expect(asked).toEqual(['/', '/get-in-touch', '/p/7']);
  });

  it('follows five redirects, not six', async () => {
    const hops = Object.fromEntries([1, 2, 3, 4, 5, 6].map((n) => [`/${n}`, redirect(`/${n - 1}`)]));
    const { host } = await website({ ...hops, '/0': 'Arrived' });
    expect(await read(`http://${host}/5`)).toContain('/0 ===\nArrived');
    await expect(read(`http://${host}/6`)).rejects.toThrow('redirects too many times');
  });

  it.each<[string, BufferEncoding]>([
    ['an older website', 'latin1'],
    ['a newer website that still names the old charset', 'utf8'],
  ])('decodes the text of %s', async (_name, letters) => {
    const { host } = await website({
      '/': (_request, response) =>
        response.writeHead(200).end(Buffer.from('<meta charset="iso-8859-1">Müller', letters)),
    });
    expect(await read(`http://${host}`)).toContain('Müller');
  });

  it('tries plain http when a typed address has no working certificate', async () => {
    const { host } = await website({ '/': 'Hello' });
    // An address that was copied from a message may contain such invisible characters.
    expect(await read(`\u2068${host}\u2069`)).toContain('Hello');
    await expect(read(`https://${host}`)).rejects.toThrow("Couldn't open your website.");
  });

  it('uses the part that has arrived of a page that is too long or never ends', async () => {
    const { host } = await website({
      '/long': 'x'.repeat(3_000_000),
      '/endless': (_request, response) => void response.writeHead(200).write('So far'),
    });
    expect((await read(`http://${host}/long`)).match(/x+/)?.[0]).toHaveLength(14_000);
    expect(await read(`http://${host}/endless`, { bodyMs: 30 })).toContain('So far');
  });

  it('decompresses a page that should not have been compressed, even if its end is missing', async () => {
    const { host } = await website({
      '/': (_request, response) =>
        response
          .writeHead(200, { 'content-encoding': 'gzip' })
          .end(gzipSync('We clean gutters').subarray(0, -4)),
    });
    expect(await read(`http://${host}`)).toContain('We clean gutters');
  });

  it.each<[string, Site[string], string]>([
    ['a security check', (_q, response) => response.writeHead(403).end(), "doesn't let apps read it"],
    ['an error', (_q, response) => response.writeHead(500).end(), 'answered with error 500'],
    ['a redirect to nowhere', (_q, response) => response.writeHead(301).end(), 'answered with error 301'],
    ['a redirect to a file', redirect('file:///etc/passwd'), "That doesn't look like a website address."],
    [
      'a PDF',
      (_q, response) => response.writeHead(200, { 'content-type': 'application/pdf' }).end(),
      "That address isn't a web page.",
    ],
  ])('explains %s', async (_name, page, sentence) => {
    const { host } = await website({ '/': page });
    await expect(read(`http://${host}`)).rejects.toThrow(sentence);
  });
});

describe('addresses that are not public', () => {
  const PUBLIC = [{ address: '93.184.215.14', family: 4 }];
  const INSIDE = [{ address: '::ffff:7f00:1', family: 6 }];

  it.each([
    '',
    'localhost',
    'http://192.168.1.4/',
    'printer.local',
    'shop',
    'http://[::1]/',
    '2130706433',
    'ftp://shop.test',
  ])('refuses "%s" before any DNS lookup', async (address) => {
    const looked: string[] = [];
    const resolve = async (host: string) => (looked.push(host), PUBLIC);
    await expect(readSite(address, { resolve })).rejects.toThrow(/website address/);
    expect(looked).toEqual([]);
  });

  it('refuses a public name that leads to a private address, even if it only does so while connecting', async () => {
    await expect(readSite('shop.test', { resolve: async () => INSIDE })).rejects.toThrow('Use your public');
    const { host, asked } = await website({ '/': 'secret' });
    let looks = 0;
    const resolve = async () => (looks++ ? [{ address: '127.0.0.1', family: 4 }] : PUBLIC);
    await expect(readSite(`http://shop.test:${host.split(':')[1]}`, { resolve })).rejects.toThrow(
      'Use your public',
    );
    expect(looks).toBe(2);
    expect(asked).toEqual([]);
  });

  it.each([
    ['::ffff:7f00:1', true],
    ['0:0:0:0:0:FFFF:10.0.0.1', true],
    ['::127.0.0.1', true],
    ['::ffff:0:7f00:1', true],
    ['64:ff9b::a00:1', true],
    ['2002:7f00:1::', true],
    ['fe80::1%eth0', true],
    ['100.64.0.1', true],
    ['172.31.0.1', true],
    ['224.0.0.1', true],
    ['192.0.2.1', true],
    ['192.0.78.24', false],
    ['172.32.0.1', false],
    ['::ffff:8.8.8.8', false],
    ['2606:4700::1111', false],
  ])('%s: private %s', (address, is) => expect(privateIp(address)).toBe(is));
});

describe('page text', () => {
  it('keeps words and lines, and decodes each character once', () => {
    const html =
      '<!-- <p>old</p> --><style>p{}</style><SCRIPT>if (a<b) run()</SCRIPT ><h1>Juniper&nbsp;&amp; Oak</h1>' +
      '<p>Gifts<br/>made  <b>by</b>\r\n\n hand</p><ul><li>Say &amp;lt;hi&amp;gt;</li></ul>';
    expect(textOf(html)).toBe('Juniper & Oak\nGifts\nmade by\nhand\nSay &lt;hi&gt;');
  });

  it('converts a malicious page quickly', () => {
    const time = cpuTime(() => {
      for (const piece of ['<script', '<!--', '<', ' \n', '&amp', '<svg><svg>'])
        textOf(piece.repeat(200_000));
    });
    expect(time).toBeLessThan(2000);
  });
});

it('reads the profile from an answer with other text around it', () => {
  const { name, about, hours } = parse('Here: {"name":" Oak ","about":7,"evil":"x","hours":"9–5"} Enjoy!');
  expect({ name, about, hours }).toEqual({ name: 'Oak', about: '', hours: '9–5' });
  const lists = parse(
    JSON.stringify({
      services: ['Gutter cleaning, $120', { name: 'Window wash', price: 8, unit: 'each' }],
      hours: { Mon: '9 to 5', Sat: ['9 to 12', '1 to 3'], Sun: null },
      faq: [
        { question: 'Do you ship?', answer: 'Yes.' },
        { Q: 'Where?', A: 'Everywhere.' },
      ],
    }),
  );
  expect(lists).toMatchObject({
    services: 'Gutter cleaning, $120\nWindow wash, 8, each',
    hours: 'Mon: 9 to 5\nSat: 9 to 12, 1 to 3',
    faq: 'Q: Do you ship? A: Yes.\nQ: Where? A: Everywhere.',
  });
  expect(() => parse('I could not read it.')).toThrow('Fill them in by hand.');
});
