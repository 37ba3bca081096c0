import { isAscii, isUtf8 } from 'node:buffer';

/** Whether a file really holds text, whatever its name says: some owners rename workbooks and PDFs. */
export function holdsText(bytes: Uint8Array): boolean {
  const head = Buffer.from(bytes.subarray(0, 6000)).toString('latin1');
  return /^(?:\xff\xfe|\xfe\xff)/.test(head) || !/^%PDF|\0/.test(head);
}

/**
 * Decodes an owner's text file from any encoding that spreadsheets and Windows use. The byte order mark is left out.
 */
export function textOfFile(bytes: Uint8Array): string {
  const [a, b] = bytes;
  if (a === 0xff && b === 0xfe)
    return new TextDecoder('utf-16le').decode(bytes.subarray(0, bytes.length & ~1));
  if (a === 0xfe && b === 0xff)
    return new TextDecoder('utf-16be').decode(bytes.subarray(0, bytes.length & ~1));
  const buffer = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  if (isUtf8(buffer)) return buffer.toString('utf8').replace(/^\ufeff/, '');
  // A download may have been cut off in the middle of a character, and the rest is still UTF-8. But if all the rest is
  // ASCII, the last byte is a Windows-1252 letter, as in "Zoé".
  const cutOff = /[\xc2-\xf4][\x80-\xbf]{0,2}$/.exec(
    buffer.toString('latin1', Math.max(0, buffer.length - 3)),
  );
  const whole = buffer.subarray(0, buffer.length - (cutOff?.[0].length ?? 0));
  if (cutOff && isUtf8(whole) && !isAscii(whole)) return whole.toString('utf8').replace(/^\ufeff/, '');
  const text = buffer.toString('latin1');
  const regional = regionalEncoding(text);
  if (regional) return new TextDecoder(regional).decode(bytes);
  if (FROM_MAC.test(text) && !FROM_WINDOWS.test(text)) return new TextDecoder('macintosh').decode(bytes);
  // TextDecoder's windows-1252 lacks the characters from 0x80 to 0x9f.
  return text.replace(/[\x80-\x9f]/g, (char) => WINDOWS[char.charCodeAt(0) - 0x80]!);
}

/**
 * Guesses the encoding of a CSV file from Excel, which uses the Windows encoding of its country. Decoded as Western
 * European, "Małgorzata" would become "Ma³gorzata".
 */
function regionalEncoding(text: string): string | undefined {
  // Three Japanese characters in a row.
  if (/(?:\x82[\x9f-\xf1]|\x83[\x40-\x96]){3}/.test(text)) return 'shift_jis';
  // Polish, and Czech: "Dvořák, Zdeněk, Růžena" would become "Dvoøák, Zdenìk, Rùžena".
  if (/[A-Za-z][\xb3\xb9\xec\xf9][a-z]|[a-z]\xf8[\xe1\xed]/.test(text)) return 'windows-1250';
  // No Western word has four such letters in a row, and in other alphabets no word contains A to Z.
  if (!/[\xc0-\xff]{4}/.test(text) || /[A-Za-z][\xc0-\xff]|[\xc0-\xff][A-Za-z]/.test(text)) return undefined;
  if (!/[\xc0-\xdf\xfb-\xff]/.test(text)) return 'windows-1255';
  const words = text.replace(/[^\xc0-\xff]+/g, ' ').slice(0, 100_000);
  const often = (pair: RegExp) => (words.match(pair)?.length ?? 0) > words.length / 25;
  // Capital letters seldom follow small ones. Where Cyrillic has its capitals, Arabic has ordinary letters and Greek
  // has accented ones, so frequent pairs tell them apart.
  if (often(/[\xe0-\xff][\xc0-\xdb]/g)) return 'windows-1256';
  return often(/[\xe1-\xfe][\xdc-\xdf]/g) ? 'windows-1253' : 'windows-1251';
}

const WINDOWS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';
/** Excel on a Mac saves CSV files in Mac Roman. Decoded as Windows-1252, "Zoé" would become "ZoŽ". */
const FROM_MAC =
  /[\x81\x8d\x8f\x90\x9d]|\x83[A-Za-z]|[a-z][\x8a\x8c\x8e\x9f]|[A-Z][\x8a\x8c\x8e\x9f][a-z]|[A-Za-z][\x86-\x89\x8b\x95\x98\x9b][a-z]|[a-z]\xd5[a-z]/;
const FROM_WINDOWS = /[a-z][\xe0-\xf6\xf8-\xff][a-z]/;
