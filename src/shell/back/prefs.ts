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
  /** Returns the current preferences, or the defaults while the file can't be opened. */
  prefs: () => Prefs & Fields;
  /**
   * The preferences that Settings shows. Throws while the file can't be opened, because Settings would otherwise show
   * the defaults and save them.
   */
  shown: () => Prefs & Fields;
  /**
   * Returns null while the file can't be read. Use it before you delete something or change the system, because that
   * must not be decided by a default.
   */
  known: () => (Prefs & Fields) | null;
  /** Saves these members and keeps the others. Throws if the file can't be written. */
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
    // The file is damaged, or a power cut left it empty.
    return stored === undefined && existsSync(data.file(PREFS_FILE.name)) ? null : fields(stored);
  } catch {
    return null;
  }
}

/**
 * Whether other computers may share this office. True while the file can't be read: callers then spare files that may
 * belong to another computer.
 */
export const maySync = (data: DataFolder): boolean => (readKnown(data) ?? { sync: true }).sync === true;

/** The preferences that the page may change. Starting at login is saved under both of its names. */
export function chosenPrefs(given: unknown): Fields {
  const p = fields(given);
  const login = Boolean(p.startAtLogin ?? p.startWithWindows);
  return { trayOnClose: Boolean(p.trayOnClose), startWithWindows: login, startAtLogin: login };
}

export function startAtLogin(prefs: Stored): boolean {
  return Boolean(prefs.startAtLogin ?? prefs.startWithWindows);
}

/**
 * An older version only knows `startWithWindows`, and this one always writes the same value under both names. So if the
 * two differ, the older version made the last change.
 */
export function loginPrefs<T extends Stored>(prefs: T): T {
  const { startAtLogin: now, startWithWindows: older } = prefs;
  return typeof now === 'boolean' && typeof older === 'boolean' && now !== older
    ? { ...prefs, startAtLogin: older }
    : { ...prefs };
}

/** On Windows, a start at login stays in the tray. A Mac's login item can't pass an argument. */
function loginArgs(platform?: string): string[] {
  return isMac(platform) ? [] : ['--hidden'];
}

/**
 * Turns the start at login on or off. The Store build has a startup task of its own, which only the owner can turn on,
 * so nothing happens there.
 */
export function applyLoginItem(
  host: Pick<DesktopHost, 'packaged' | 'loginItem'>,
  prefs: Stored | null,
  store: boolean,
  chosen = false,
): void {
  if (prefs && host.packaged && !store) host.loginItem(startAtLogin(prefs), loginArgs(), chosen);
}

/** Returns this computer's random id. It is created when it is first needed. */
export function deviceSecret(data: DataFolder): string {
  const known = text(fields(data.readJSON<unknown>(DEVICE, {})).id);
  return known || newDevice(data);
}

/** Gives this computer a new id. Use it only if another computer has the same one. */
export function newDevice(data: DataFolder): string {
  const id = randomUUID();
  data.writeJSON(DEVICE, { id });
  return id;
}
