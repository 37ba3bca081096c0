import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import type { DataFolder } from '../../base/back/data_folder.js';
import { isMac } from '../../base/back/platform.js';
import { fields, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import type { Prefs } from '../core/channels.js';
import { DEVICE, PREFS_FILE } from '../core/data.js';

type Stored = Partial<Prefs> & Fields;

export interface PrefsFile {
  /** As they are now; the usual ones while the file can't be opened. */
  prefs: () => Prefs & Fields;
  /** Throws while the file can't be opened: what Settings shows is written by its Save. */
  shown: () => Prefs & Fields;
  /** Null while the file can't be read: what acts outside the data folder, or deletes, must not act on a guess. */
  known: () => (Prefs & Fields) | null;
  /** Writes these members; the others stay. Throws when the file can't be kept. */
  change: (members: Fields) => void;
}

export function openPrefs(data: DataFolder): PrefsFile {
  const whole = (stored: unknown): Prefs & Fields =>
    loginPrefs({ trayOnClose: true, startWithWindows: false, ...fields(stored) });
  const prefs = () => whole(data.readJSON<unknown>(PREFS_FILE, {}));
  const shown = () => whole(data.readJSON(PREFS_FILE));
  const known = () => {
    const stored = readKnown(data);
    return stored && whole(stored);
  };
  return {
    prefs,
    shown,
    known,
    change: (members) => data.writeJSON(PREFS_FILE, { ...prefs(), ...members }),
  };
}

function readKnown(data: DataFolder): Fields | null {
  try {
    const stored = data.readJSON(PREFS_FILE);
    // Damaged, or left without its bytes by a power cut.
    return stored === undefined && existsSync(data.file(PREFS_FILE.name)) ? null : fields(stored);
  } catch {
    return null;
  }
}

/** Whether other computers may have this office. While nobody can say, they may. */
export const maySync = (data: DataFolder): boolean => (readKnown(data) ?? { sync: true }).sync === true;

/** The page's choices: closing to the tray, and starting at login under both its names. */
export function chosenPrefs(given: unknown): Fields {
  const p = fields(given);
  const login = Boolean(p.startAtLogin ?? p.startWithWindows);
  return { trayOnClose: Boolean(p.trayOnClose), startWithWindows: login, startAtLogin: login };
}

export function startAtLogin(prefs: Stored): boolean {
  return Boolean(prefs.startAtLogin ?? prefs.startWithWindows);
}

/**
 * An older version knows only `startWithWindows`. This one writes both names alike, so where they differ the
 * older version's choice is the newer one.
 */
export function loginPrefs<T extends Stored>(prefs: T): T {
  const { startAtLogin: now, startWithWindows: older } = prefs;
  return typeof now === 'boolean' && typeof older === 'boolean' && now !== older
    ? { ...prefs, startAtLogin: older }
    : { ...prefs };
}

/** A Windows login starts in the tray; a Mac login item can't pass an argument. */
function loginArgs(platform?: string): string[] {
  return isMac(platform) ? [] : ['--hidden'];
}

/** The Store build starts through its package's own startup task, which only the owner can turn on. */
export function applyLoginItem(
  host: Pick<DesktopHost, 'packaged' | 'loginItem'>,
  prefs: Stored | null,
  store: boolean,
  chosen = false,
): void {
  if (prefs && host.packaged && !store) host.loginItem(startAtLogin(prefs), loginArgs(), chosen);
}

/** This computer's random id, made on first need. */
export function deviceSecret(data: DataFolder): string {
  const known = text(fields(data.readJSON<unknown>(DEVICE, {})).id);
  return known || newDevice(data);
}

/** Only for a computer that shares its id with another one. */
export function newDevice(data: DataFolder): string {
  const id = randomUUID();
  data.writeJSON(DEVICE, { id });
  return id;
}
