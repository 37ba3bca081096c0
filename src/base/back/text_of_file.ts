import { isAscii, isUtf8 } from 'node:buffer';

/** Whether there is text in a file that is called so: workbooks and PDFs get renamed. */
export function holdsText(bytes: Uint8Array): boolean {
  const head = Buffer.from(bytes.subarray(0, 6000)).toString('latin1');
  return /^(?:\xff\xfe|\xfe\xff)/.test(head) || !/^%PDF|\0/.test(head);
}

/** The text of an owner's file, in whatever encoding spreadsheets and Windows leave it, without its mark. */
export function textOfFile(bytes: Uint8Array): string {
  const [a, b] = bytes;
  if (a === 0xff && b === 0xfe)
    return new TextDecoder('utf-16le').decode(bytes.subarray(0, bytes.length & ~1));
  if (a === 0xfe && b === 0xff)
    return new TextDecoder('utf-16be').decode(bytes.subarray(0, bytes.length & ~1));
  const buffer = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  if (isUtf8(buffer)) return buffer.toString('utf8').replace(/^\ufeff/, '');
  // A download that broke off in the middle of a letter is still UTF-8. With plain letters alone before it, that last one
  // is Windows' own: "Zoé".
  const rest = /[\xc2-\xf4][\x80-\xbf]{0,2}$/.exec(buffer.toString('latin1', Math.max(0, buffer.length - 3)));
  const whole = buffer.subarray(0, buffer.length - (rest?.[0].length ?? 0));
  if (rest && isUtf8(whole) && !isAscii(whole)) return whole.toString('utf8').replace(/^\ufeff/, '');
  const text = buffer.toString('latin1');
  const other = elsewhere(text);
  if (other) return new TextDecoder(other).decode(bytes);
  if (FROM_MAC.test(text) && !FROM_WINDOWS.test(text)) return new TextDecoder('macintosh').decode(bytes);
  // TextDecoder's windows-1252 leaves these letters out.
  return text.replace(/[\x80-\x9f]/g, (char) => WINDOWS[char.charCodeAt(0) - 0x80]!);
}

/** Excel saves CSV files in the letters of its country's Windows: read as Western ones, "Małgorzata" is "Ma³gorzata". */
function elsewhere(text: string): string | undefined {
  // Three letters of Japanese in a row.
  if (/(?:\x82[\x9f-\xf1]|\x83[\x40-\x96]){3}/.test(text)) return 'shift_jis';
  if (/[A-Za-z][\xb3\xb9][a-z]/.test(text)) return 'windows-1250';
  // No Western word has four such letters in a row, and no other alphabet mixes with ours.
  if (!/[\xc0-\xff]{4}/.test(text) || /[A-Za-z][\xc0-\xff]|[\xc0-\xff][A-Za-z]/.test(text)) return undefined;
  if (!/[\xc0-\xdf\xfb-\xff]/.test(text)) return 'windows-1255';
  const words = text.replace(/[^\xc0-\xff]+/g, ' ').slice(0, 100_000);
  const often = (pair: RegExp) => (words.match(pair)?.length ?? 0) > words.length / 25;
  // Where Cyrillic has its capitals, which seldom follow a small letter, stand Arabic ones and Greek accents.
  if (often(/[\xe0-\xff][\xc0-\xdb]/g)) return 'windows-1256';
  return often(/[\xe1-\xfe][\xdc-\xdf]/g) ? 'windows-1253' : 'windows-1251';
}

const WINDOWS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';
/** Excel on a Mac saves CSV files in the Mac's old letters: read as Windows', "Zoé" is "ZoŽ" and "Crème" has a sign in it. */
const FROM_MAC =
  /[\x81\x8d\x8f\x90\x9d]|\x83[A-Za-z]|[a-z][\x8a\x8c\x8e\x9f]|[A-Z][\x8a\x8c\x8e\x9f][a-z]|[A-Za-z][\x86-\x89\x8b\x95\x98\x9b][a-z]|[a-z]\xd5[a-z]/;
const FROM_WINDOWS = /[a-z][\xe0-\xf6\xf8-\xff][a-z]/;
