import type { ReadType } from '../../ai/core/attachments.js';
import type { Attachment } from '../../ai/core/request.js';
import { MOST_REFERENCES } from '../../ai/core/pictures.js';
import { READ_PDFS, readsPdf } from '../../ai/core/models.js';
import { WITH_EYES, type ProviderId } from '../../ai/core/providers.js';
import { PROV } from './providers.js';
import type { TeamEntry } from './state.js';

/** Most bytes that all files of one task may have together. */
export const MAX_ATTACH = 20 * 1024 * 1024;

/** The file types that can be attached, by file extension. */
const BY_EXTENSION: Readonly<Record<string, ReadType>> = {
  md: 'text/markdown',
  csv: 'text/csv',
  tsv: 'text/tab-separated-values',
  log: 'text/plain',
  txt: 'text/plain',
  json: 'application/json',
  xml: 'application/xml',
  html: 'text/html',
  htm: 'text/html',
  pdf: 'application/pdf',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  // Windows saves some JPGs from websites with this extension.
  jfif: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
};

const TYPES = new Set<string>(Object.values(BY_EXTENSION));

/** The file extensions that the system's file picker offers, such as ".md,.csv". */
export const ENDINGS = Object.keys(BY_EXTENSION)
  .map((ending) => `.${ending}`)
  .join();

/**
 * Returns a file's type. The extension decides first, because systems often have no type for .md and .log, and
 * call .csv files spreadsheets.
 */
export function mimeOf(file: { name: string; type: string }): string {
  const extension = file.name.split('.').pop()!.toLowerCase();
  return Object.hasOwn(BY_EXTENSION, extension) ? BY_EXTENSION[extension]! : file.type;
}

export function canAttach(mime: string): boolean {
  return mime.startsWith('text/') || TYPES.has(mime);
}

/** Whether a file is a picture that Meshy can turn into a 3D model. */
export function isPhoto(file: Pick<Attachment, 'mime'>): boolean {
  return file.mime === 'image/png' || file.mime === 'image/jpeg';
}

/**
 * Returns why Meshy can't make a model of these files, or ''. Meshy takes one picture, and would silently
 * ignore the others.
 */
export const meshyProblem = (files: readonly unknown[]): string =>
  files.length > 1
    ? 'Meshy makes a 3D model of one picture. Remove the other files, or pick "Use it as a reference": the 3D designer looks at all of them.'
    : '';

/** Returns why this agent can't work with these files, or '' if they can. */
export function fileProblem(
  agent: Pick<TeamEntry, 'name' | 'img' | 't3d'>,
  { provider, model }: { provider: ProviderId; model?: string },
  files: readonly Pick<Attachment, 'mime'>[],
): string {
  const pdf = files.some(({ mime }) => mime === 'application/pdf');
  const runsOn = `${agent.name} runs on ${PROV[provider].label}`;
  if (agent.t3d && pdf)
    return "The 3D designer can use pictures and text files, but not PDFs. Describe what's in the PDF instead.";
  if (agent.img && files.some((file) => !isPhoto(file) && file.mime !== 'image/webp'))
    return `${agent.name} can only use PNG or JPG pictures as references. Remove the other files.`;
  if (agent.img && files.length > MOST_REFERENCES)
    return `${agent.name} can use ${MOST_REFERENCES} pictures at once. Remove the others, or split the task.`;
  if (pdf && !readsPdf(provider, model))
    return `${runsOn}, which can't read PDF files. Pick ${READ_PDFS} for this agent in the Team tab, or paste the text in.`;
  if (!PROV[provider].img && files.some(({ mime }) => mime.startsWith('image/')))
    return `${runsOn}, which can't look at images. Pick ${WITH_EYES} for this agent in the Team tab.`;
  return '';
}
