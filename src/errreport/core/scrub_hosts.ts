import { PROV, PROVIDERS } from '../../ai/core/providers.js';
import { SITE } from '../../base/core/maker.js';
import { apply } from '../../base/core/scrub_secrets.js';
import { PAGE_ORIGIN } from '../../desktop/core/messages.js';

const MAKER = SITE.replace('https://', '');

/** Servers that Pelmora itself calls. Their names may stay, because they say nothing about the owner. */
export const OK_HOSTS: ReadonlySet<string> = new Set([
  MAKER,
  `www.${MAKER}`,
  ...PROVIDERS.map((id) => new URL(PROV[id].api).host),
  'api.perplexity.ai',
  'api.tripo3d.ai',
  'openapi.tripo3d.ai',
  'api.meshy.ai',
  'download.blender.org',
  'github.com',
]);

const WEB_ADDRESS = /(?:https?|wss?|ftp):\/\/([^\s"'<>()[\]{}`/?#]*)[^\s"'<>()[\]{}`]*/gi;
const LABELS = '(?<![\\p{L}\\p{N}_-])(?:[\\p{L}\\p{N}_-]{1,63}\\.){1,8}';
const END = '(?![\\p{L}\\p{N}_-])';
const LOCAL = new RegExp(
  `${LABELS}(?:localhost|localdomain|local|lan|home|internal|intranet|corp)${END}`,
  'giu',
);
const TOP =
  'com|net|org|info|biz|xyz|us|uk|de|fr|es|it|nl|ca|au|nz|in|cloud|site|online|shop|store|tech|live|top';
const PUBLIC = new RegExp(`${LABELS}(?:${TOP})${END}([/?#:][^\\s"'<>()]*)?`, 'giu');

const WORD = '([^\\s;,()[\\]{}"\'`]+)';
const AFTER_ERROR = new RegExp(
  `\\b(ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|EHOSTUNREACH|ENETUNREACH|EHOSTDOWN)(\\s+)${WORD}`,
  'g',
);
const LOOKED_UP = new RegExp(`\\b(getaddrinfo)(\\s+)${WORD}`, 'g');

export function scrubLinks(text: string): string {
  // Removes `file://` and the page's own origin. The path after them is scrubbed by `scrubPaths`.
  return text
    .replaceAll(`${PAGE_ORIGIN}/`, '/')
    .replace(/file:\/\/(?:\/(?=[a-z]:))?/gi, '')
    .replace(WEB_ADDRESS, (_all, host: string) => {
      const name = host.replace(/^.*@/, '').replace(/:\d*$/, '').toLowerCase();
      return OK_HOSTS.has(name) ? `https://${name}` : '<url>';
    });
}

export function scrubHosts(text: string): string {
  const named = (all: string, before: string, gap: string, word: string) =>
    word.startsWith('<') || (before === 'getaddrinfo' && /^E[A-Z_]{3,}$/.test(word))
      ? all
      : `${before}${gap}<host>`;
  return text
    .replace(AFTER_ERROR, named)
    .replace(LOOKED_UP, named)
    .replace(LOCAL, '<host>')
    .replace(PUBLIC, (all: string, rest?: string) =>
      OK_HOSTS.has(all.toLowerCase()) ? all : rest ? '<url>' : '<host>',
    );
}

/** Spaces around the @ are allowed, but "3 @ 4.50" is a price. */
const EMAIL =
  /[\p{L}\p{N}_.%+-]{1,64}(?:@| @ (?!\d+\.\d+(?!\.?[\p{L}\p{N}-]))|%40)(?:[\p{L}\p{N}-]{1,63}\.)+[\p{L}\p{N}-]{1,63}/gu;

export const scrubEmails = (text: string): string => text.replace(EMAIL, '<email>');

const IPV6 = /(?<![\w:.])(?:[0-9a-f]{0,4}:){2,7}(?:\d{1,3}(?:\.\d{1,3}){3}|[0-9a-f]{1,4})?(?![\w:]|\.\w)/gi;

export function scrubAddresses(text: string): string {
  const withoutIpv6 = text.replace(IPV6, (match) => {
    const groups = match.split(':').length - 1;
    const digits = match.replace(/[^0-9a-f]/gi, '').length;
    return (match.includes('::') || groups >= 3) && digits >= 2 ? '<ip>' : match;
  });
  return apply(
    [
      [/(?<!\w)\d{1,3}(?:\.\d{1,3}){3}(?!\w)/g, '<ip>'],
      [/(?<!\w)[0-9a-f]{2}(?:[:-][0-9a-f]{2}){5}(?!\w)/gi, '<ip>'],
    ],
    withoutIpv6,
  );
}
