import { readFile, stat, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { isFile } from '../../base/back/is_file.js';
import { soundJpg } from '../../base/back/sound_jpg.js';
import { text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { MakerDescriptor } from '../core/channels.js';
import { checkPictureSize } from '../../base/core/picture_size.js';
import { plainSvg } from './svg_picture.js';

export const MOST_BYTES = 40 << 20;
const KINDS = { png: 'image/png', jpg: 'image/jpeg', svg: 'image/svg+xml' };
type Kind = keyof typeof KINDS;

export interface InputPicture {
  /** The picture's copy in the job's folder. */
  file: string;
  name: string;
  mime: string;
  bytes: Buffer;
}

interface Sent {
  name: string;
  bytes: Buffer;
}

/** Checks the request's picture and saves it in the job's folder. */
export async function writePicture(
  request: Fields,
  { accept }: Pick<MakerDescriptor, 'accept'>,
  dir: string,
  inModels: (path: unknown) => string | null,
): Promise<InputPicture> {
  const logo = accept === 'logo';
  const kinds = logo ? 'PNG, JPG or SVG' : 'PNG or JPG';
  const sent = isRecord(request.image) && request.image.data ? sentPicture(request.image, logo, kinds) : null;
  const { name, bytes: given } = sent ?? (await earlierPicture(request.imagePath, inModels));
  if (given.length === 0) throw new PlainError('Pick a picture first.');
  if (given.length > MOST_BYTES) throw tooLarge();
  const kind = pictureFrom(given, logo);
  if (!kind) throw new PlainError(`That file isn't a ${kinds} picture.`);
  checkPictureSize(given, kind);
  const bytes = await soundJpg(given);
  const file = join(dir, `input.${kind}`);
  await writeFile(file, kind === 'svg' ? plainSvg(bytes) : bytes);
  return { file, name, mime: KINDS[kind], bytes };
}

const tooLarge = () => new PlainError('That picture is over 40 MB. Use a smaller one.');

function sentPicture({ name, mime, data }: Fields, logo: boolean, kinds: string): Sent {
  if (mime !== KINDS.png && mime !== KINDS.jpg && !(logo && mime === KINDS.svg))
    throw new PlainError(`Use a ${kinds} picture.`);
  return { name: (text(name) || 'picture').slice(0, 120), bytes: Buffer.from(text(data), 'base64') };
}

/** Reads the picture of an earlier job. */
async function earlierPicture(given: unknown, inModels: (path: unknown) => string | null): Promise<Sent> {
  if (!text(given)) return { name: '', bytes: Buffer.alloc(0) };
  const path = inModels(given);
  if (!path || !isPicture(path))
    throw new PlainError('The earlier picture is no longer there. Pick the picture again.');
  if ((await stat(path)).size > MOST_BYTES) throw tooLarge();
  return { name: basename(path), bytes: await readFile(path) };
}

export const isPicture = (path: string): boolean => /\.(png|jpe?g|svg)$/i.test(path) && isFile(path);

/** Finds out the format from the file's content, because its name may be wrong. */
function pictureFrom(bytes: Buffer, logo: boolean): Kind | undefined {
  const head = bytes.toString('latin1', 0, 4096);
  if (head.startsWith('\x89PNG')) return 'png';
  if (head.startsWith('\xff\xd8\xff')) return 'jpg';
  return logo && /<svg[\s>]/i.test(head) ? 'svg' : undefined;
}
