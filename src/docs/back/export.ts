import { writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import type { Log } from '../../base/back/context.js';
import { proposed } from '../../base/back/dialog_place.js';
import { fsPlain } from '../../base/back/plain_errors.js';
import type { Result } from '../../base/core/result.js';
import { PAPERS, usualPaper, type Paper } from '../../base/core/paper.js';
import { saveChosen } from '../../base/back/whole_file.js';
import { dropWorkFolder } from '../../base/back/work_folder.js';
import { text } from '../../base/core/read.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import { isLandscape, MARGINS, toHtml } from '../core/html.js';
import { toDocx } from './docx.js';

type Host = Pick<DesktopHost, 'locale' | 'path' | 'saveFile' | 'printPdf'>;

const KINDS = { docx: 'Word document', pdf: 'PDF' };
const ADVICE = "Close the file if it's open in another program, or pick another folder, then try again.";

/** Saves a result as a document where the owner wants it. */
export async function exportDoc(
  host: Host,
  log: Log,
  kind: unknown,
  givenTitle: unknown,
  givenText: unknown,
  givenSubtitle: unknown,
): Promise<Result<{ path: string }>> {
  if (kind !== 'docx' && kind !== 'pdf') return { ok: false };
  const title = text(givenTitle).slice(0, 200) || 'Result';
  const body = text(givenText).slice(0, 2_000_000);
  const subtitle = text(givenSubtitle).slice(0, 300);
  try {
    const path = await host.saveFile({
      path: proposed(host, 'documents', `${fileName(title)}.${kind}`),
      filters: [{ name: KINDS[kind], extensions: [kind] }],
    });
    if (!path) return { ok: false };
    // The file's name becomes the document's title, which a customer may see. `title` could be what the owner told
    // the agent.
    const { name } = parse(path);
    const paper = usualPaper(host.locale());
    saveChosen(
      path,
      kind === 'docx'
        ? toDocx(name, body, subtitle, paper)
        : await pdf(host, toHtml(name, body, subtitle), paper, isLandscape(body)),
    );
    return { ok: true, path };
  } catch (error) {
    log('export', error);
    return { ok: false, error: `Couldn't save it. ${fsPlain(error, 'that folder') ?? ADVICE}` };
  }
}

/** Removes the characters that Windows or macOS refuses in a file name. */
function fileName(title: string): string {
  const name = title
    .replace(/[\\/:*?"<>|\u0000-\u001f]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 80);
  return name || 'Result';
}

/** Prints from a temporary file, because the length of an inline page is limited. */
async function pdf(host: Host, html: string, paper: Paper, landscape: boolean): Promise<Uint8Array> {
  const file = join(host.path('temp'), `plm-export-${process.pid}-${Date.now()}.html`);
  try {
    await writeFile(file, html, { mode: 0o600 });
    // The text is as wide as on Letter paper, because the tables were fitted to that.
    const edge = landscape ? 1 : 0;
    const side = MARGINS.left + (PAPERS[paper].size[edge] - PAPERS.Letter.size[edge]) / 25.4 / 2;
    return await host.printPdf(file, {
      paper,
      background: false,
      landscape,
      margins: { ...MARGINS, left: side, right: side },
    });
  } finally {
    await dropWorkFolder(file);
  }
}
