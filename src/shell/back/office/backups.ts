import { dayKey } from '../../../base/core/dates.js';
import { readFileSync, statSync } from 'node:fs';
import type { Log } from '../../../base/back/context.js';
import { proposed } from '../../../base/back/dialog_place.js';
import { fsPlain } from '../../../base/back/plain_errors.js';
import { words } from '../../../base/back/platform.js';
import { saveChosen } from '../../../base/back/whole_file.js';
import type { Paths } from '../../../base/core/data_file.js';
import { PlainError } from '../../../base/core/plain_error.js';
import { text } from '../../../base/core/read.js';
import { isRecord, type Fields, type Result } from '../../../base/core/result.js';
import type { DesktopHost } from '../../../desktop/back/api.js';

type Dialogs = Pick<DesktopHost, 'path' | 'version' | 'openFile' | 'saveFile'>;

const KIND = 'pelmora-backup';
const LARGEST = 300 * 1024 * 1024;
const FILTER = { name: 'Pelmora backup', extensions: ['plmbackup'] };

/** Saves the office as a single file for the owner. It never contains keys. */
export async function saveBackup(
  host: Dialogs,
  log: Log,
  given: unknown,
  { toFile }: Paths,
  parts: () => Fields,
  now: () => number = Date.now,
): Promise<Result<{ path: string }>> {
  try {
    const day = dayKey(now());
    const path = await host.saveFile({
      path: proposed(host, 'documents', `Pelmora backup ${day}.plmbackup`),
      filters: [FILTER],
    });
    if (!path) return { ok: false };
    const state: unknown = JSON.parse(text(given));
    if (!isRecord(state)) throw new Error('bad state');
    const content = toFile({ state, ...parts() });
    saveChosen(path, JSON.stringify({ kind: KIND, v: 1, app: host.version, at: now(), ...content }));
    return { ok: true, path };
  } catch (error) {
    log('backup', error);
    return { ok: false, error: `Couldn't save the backup. ${adviceFor(error)}` };
  }
}

/** Reads a backup that the owner picks. The page asks for a confirmation before it replaces the office. */
export async function pickBackup(
  host: Dialogs,
  log: Log,
): Promise<Result<{ backup: Fields & { state: Fields } }>> {
  const refuse = (why: string) => ({ ok: false as const, error: `Couldn't read that backup: ${why}` });
  try {
    const [path] = await host.openFile({ filters: [FILTER] });
    if (!path) return { ok: false };
    if (statSync(path).size > LARGEST) return refuse('the file is too big.');
    const backup = parse(readFileSync(path, 'utf8'));
    if (backup === undefined) return refuse("it's damaged or isn't a Pelmora backup.");
    if (!isRecord(backup) || backup.kind !== KIND || !isRecord(backup.state))
      return refuse("it isn't a Pelmora backup.");
    return { ok: true, backup: { ...backup, state: backup.state } };
  } catch (error) {
    log('restore', error);
    return refuse(
      fsPlain(error, 'that folder') ??
        words().blocked?.('open it') ??
        `${words().system} didn't let Pelmora open it. Copy it to your Documents folder and try again.`,
    );
  }
}

/** Saves one result as a text file. Returns false if the owner canceled. */
export async function saveText(
  host: Pick<DesktopHost, 'saveFile'>,
  log: Log,
  name: unknown,
  content: unknown,
): Promise<boolean | Result> {
  try {
    const path = await host.saveFile({
      path: text(name) || undefined,
      filters: [{ name: 'Text', extensions: ['txt', 'md', 'csv'] }],
    });
    if (!path) return false;
    saveChosen(path, text(content));
    return true;
  } catch (error) {
    log('save', error);
    return { ok: false, error: `Couldn't save the file. ${adviceFor(error)}` };
  }
}

/** Returns advice for an error at a place that the owner picked in a dialog. */
export function adviceFor(error: unknown): string {
  if (error instanceof PlainError) return error.message;
  return fsPlain(error, 'that folder') ?? 'Pick another folder and try again.';
}

function parse(json: string): unknown {
  try {
    return JSON.parse(json.replace(/^\ufeff/, ''));
  } catch {
    return undefined;
  }
}
