import { dayKey } from '../../base/core/dates.js';
import { readFileSync } from 'node:fs';
import { arch, release, totalmem } from 'node:os';
import { proposed } from '../../base/back/dialog_place.js';
import { KEY_NAMES } from '../../ai/core/providers.js';
import type { Log } from '../../base/back/context.js';
import { saveChosen } from '../../base/back/whole_file.js';
import type { DataFolder } from '../../base/back/data_folder.js';
import { words } from '../../base/back/platform.js';
import type { Result } from '../../base/core/result.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import { redact } from '../../errreport/back/api.js';
import type { StorePaths } from '../../ms_store/back/api.js';
import { adviceFor } from './office/backups.js';
import type { Vault } from './vault.js';

const LOG_END = 60_000;

/**
 * Saves a text file that the owner may send to support. It lists versions and which keys exist, and has the end of the
 * log.
 */
export async function saveReport(
  host: DesktopHost,
  data: DataFolder,
  vault: Vault,
  log: Log,
  pageInfo: unknown,
  from: Pick<StorePaths, 'store' | 'moved'>,
  now: () => number = Date.now,
): Promise<Result<{ path: string }>> {
  try {
    const day = dayKey(now());
    const path = await host.saveFile({
      path: proposed(host, 'desktop', `Pelmora support report ${day}.txt`),
      filters: [{ name: 'Text', extensions: ['txt'] }],
    });
    if (!path) return { ok: false };
    const report = reportText(host, data, vault, pageInfo, from, now(), await engineState());
    saveChosen(path, redact(report));
    return { ok: true, path };
  } catch (error) {
    log('report', error);
    return { ok: false, error: `Couldn't save the report. ${adviceFor(error)}` };
  }
}

/** Also works if a part of Pelmora is missing, because this report is needed most then. */
async function engineState(): Promise<string> {
  try {
    const { engineReady } = await import('../../engine/back/api.js');
    return engineReady() ? 'ready' : 'not set up';
  } catch {
    return 'missing';
  }
}

function reportText(
  host: DesktopHost,
  data: DataFolder,
  vault: Vault,
  pageInfo: unknown,
  from: Pick<StorePaths, 'store' | 'moved'>,
  at: number,
  engine: string,
): string {
  const secrets = vault.read();
  const keys = KEY_NAMES.filter((name) => secrets[name]).join(', ') || 'none';
  const memory = Math.round(totalmem() / 1e9);
  return [
    'Pelmora support report',
    `Made: ${new Date(at).toString()}`,
    `Version: ${host.version} (${host.runtime})`,
    `${words().os}: ${release()} ${arch()} · ${memory} GB RAM`,
    `Keys saved for: ${keys} (keys themselves are not included)`,
    `Vault readable: ${vault.readable()}`,
    `3D engine: ${engine}`,
    ...(from.store ? [`Installed from: Microsoft Store${from.moved ? '' : ' (data folder not moved)'}`] : []),
    `App info: ${(JSON.stringify(pageInfo) ?? '').slice(0, 4000)}`,
    '',
    '--- recent errors ---',
    // Redacted before it is shortened, because half a path would no longer be recognized.
    redact(textOf(data.file('pelmora.log.old')) + textOf(data.file('pelmora.log'))).slice(-LOG_END),
  ].join('\n');
}

function textOf(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
