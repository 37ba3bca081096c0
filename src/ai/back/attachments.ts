import { holdsText, textOfFile } from '../../base/back/text_of_file.js';
import { PROV, WITH_EYES, type ProviderId } from '../core/providers.js';
import { IMAGE_TYPES, LONGEST_TEXT, TEXT_TYPES, wordsOf } from '../core/attachments.js';
import type { Attachment } from '../core/request.js';
import { MODELS, modelName, READ_PDFS, readsPdf } from '../core/models.js';
import { AiError } from './errors.js';
import { forAi } from './pictures/picture_copy.js';
import { textOf as textOfPage } from './site/html_text.js';

const PDF = 'application/pdf';

export const isPdf = (file: Attachment) => file.mime === PDF;
export const isPicture = (file: Attachment) => IMAGE_TYPES.includes(file.mime);

/**
 * Throws if a file can't be read. Returns the files with smaller copies of large pictures: some providers refuse the
 * size of a phone's photos.
 */
export async function readable(files: readonly Attachment[]): Promise<Attachment[]> {
  for (const file of files) {
    const why = unreadable(file);
    if (why) throw new AiError(`"${file.name.slice(0, 60)}" ${why}`);
  }
  return Promise.all(
    files.map(async (file) =>
      isPicture(file) ? { ...file, ...(await forAi(Buffer.from(file.data, 'base64'), file.mime)) } : file,
    ),
  );
}

/**
 * Returns why a file can't be read, or undefined if it can. If its content doesn't match its type, the provider would
 * charge for reading nonsense, or refuse it with an error that owners don't understand.
 */
function unreadable(file: Attachment): string | undefined {
  const head = Buffer.from(file.data.slice(0, 8192), 'base64');
  if (TEXT_TYPES.test(file.mime) && !holdsText(head))
    return "can't be read as text. If it's an Excel or Word file, open it there, save it as CSV or plain text, and attach that.";
  if (isPdf(file) && /^\s*</.test(head.toString('latin1')))
    return "is a web page, though it's called a PDF: the website may have asked you to sign in. Download it again, and attach that.";
  return undefined;
}

/** Throws if a picture has a format that no provider reads. */
export function checkPictures(files: Attachment[]): void {
  const unsupported = files.find((file) => file.mime.startsWith('image/') && !isPicture(file));
  if (!unsupported) return;
  const name = unsupported.name ? `"${unsupported.name.slice(0, 60)}"` : 'That image';
  throw new AiError(
    `${name} is a type of image the AI can't read. Save it as PNG or JPG and attach it again.`,
  );
}

/** Throws if this provider or model can't read one of the files. */
export function checkFiles(files: Attachment[], provider: ProviderId, model: string): void {
  checkPictures(files);
  const { label, pdf, img } = PROV[provider];
  if (files.some(isPdf) && !readsPdf(provider, model))
    throw new AiError(
      `${pdf ? modelName(MODELS[provider][0]!) : `Agents on ${label}`} can't read PDF files. Give this task to an agent on ${READ_PDFS} (Team tab → Runs on), or paste the text in.`,
    );
  if (!img && files.some((file) => file.mime.startsWith('image/')))
    throw new AiError(
      `Agents on ${label} can't look at images. Give this task to an agent on ${WITH_EYES} (Team tab → Runs on).`,
    );
}

/**
 * Returns the task, followed by the content of its text files. Pictures and PDFs are sent separately. Pictures are
 * sent without names, so those of several are listed here: the task may speak of "hall bath.jpg".
 */
export function withTexts(task: string, files: Attachment[]): string {
  const pictures = files.filter(isPicture).map(({ name }) => name);
  return (
    task +
    (pictures.length > 1 ? `\n\n--- Pictures, in this order: ${pictures.join(', ')} ---` : '') +
    files
      .filter((file) => TEXT_TYPES.test(file.mime))
      .map(textOf)
      .join('')
  );
}

export function textOf(file: Attachment): string {
  return `\n\n--- File: ${file.name} ---\n${contentOf(file, LONGEST_TEXT)}\n--- End of ${file.name} ---`;
}

/**
 * Returns at most `most` characters of a text file. A note says if the file is longer. Otherwise the AI would add up
 * half a table and call it the total.
 */
export function contentOf(file: Attachment, most: number): string {
  const whole = wordsOf(textOfFile(Buffer.from(file.data, 'base64')));
  // A saved web page begins with scripts, which are longer than its text.
  const words = whole.length > most && file.mime === 'text/html' ? textOfPage(whole) : whole;
  if (words.length <= most) return words;
  const part = Math.max(1, Math.floor((100 * most) / words.length));
  return `${words.slice(0, most)}\n[The file goes on. Only its first ${part}% is here: tell the owner so.]`;
}

export const dataUrl = (file: Attachment) => `data:${file.mime};base64,${file.data}`;
