import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { Log } from '../../base/back/context.js';
import { fsPlain } from '../../base/back/plain_errors.js';
import { wordsOf } from '../../ai/core/attachments.js';
import { holdsText, textOfFile } from '../../base/back/text_of_file.js';
import type { Result } from '../../base/core/result.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import { docxText } from './docx_text.js';

const LARGEST = 20 * 1024 * 1024;
const LONGEST = 200_000;
const NO_TEXT =
  "There's no text in that file, whatever its name says. If it's an Excel or PDF file, open it, copy what your agents need and paste it here.";
const ADVICE = "If it's a Word file, save it again in Word (or as .txt) and try again.";

/** Lets the owner pick a file, and returns its text. */
export async function readTextFile(
  host: Pick<DesktopHost, 'openFile'>,
  log: Log,
): Promise<Result<{ name: string; text: string }>> {
  try {
    const [path] = await host.openFile({
      filters: [{ name: 'Text or Word', extensions: ['txt', 'md', 'csv', 'docx'] }],
    });
    if (!path) return { ok: false };
    if ((await stat(path)).size > LARGEST)
      return { ok: false, error: "Couldn't read that file: it's over 20 MB." };
    const bytes = await readFile(path);
    const isWord = /\.docx$/i.test(path);
    const text = isWord ? docxText(bytes) : holdsText(bytes) ? wordsOf(textOfFile(bytes)) : '';
    if (!text.trim()) return { ok: false, error: NO_TEXT };
    return { ok: true, name: basename(path), text: text.replaceAll('\r', '').slice(0, LONGEST) };
  } catch (error) {
    log('read file', error);
    return { ok: false, error: `Couldn't read that file. ${fsPlain(error, 'that folder') ?? ADVICE}` };
  }
}
