import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Log, ToWin } from '../../base/back/context.js';
import type { DataFolder } from '../../base/back/data_folder.js';
import { isMac } from '../../base/back/platform.js';
import { DOWNLOAD_PAGE, SITE, UPDATE_KEY } from '../../base/core/maker.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import { UPDATES, type UpdateCheck } from '../core/channels.js';
import { isNewer, offeredFile, offerOf, type OfferedFile } from '../core/offer.js';
import { refusedRecently, rememberRefusal } from '../core/refusals.js';
import { fetchFile, fetchJson, sha512Of } from './fetch.js';
import type { Installer } from './installer.js';
import { verifyUpdate } from './verify.js';
import { REFUSALS } from '../core/data.js';

const FIRST_CHECK = 8000;
const HOUR = 3_600_000;

const OFFLINE = "Couldn't reach the update server. Check your internet and try again.";
const OFF = `Automatic updates are off in this version. Get the newest Pelmora from ${DOWNLOAD_PAGE}.`;
const NET_PROBLEM = "couldn't read the update signatures";

const notInstalled = (version: string) =>
  `Version ${version} is out, but your Mac didn't install it. Quit Pelmora, move it to your Applications folder and open it there, or get the new version from ${DOWNLOAD_PAGE}.`;

type Found = UpdateCheck | { state: 'refused'; version: string };

export interface Updates {
  /** Checks for updates regularly. Does nothing if this copy doesn't get its updates this way. */
  start: () => void;
  /** Called when the owner checks for updates. */
  check: () => Promise<UpdateCheck>;
  install: () => { ok: boolean };
  /** Called when Pelmora should start again after it quits. Returns true if an installer will start it. */
  startsAgain: () => boolean;
}

interface Deps {
  host: Pick<DesktopHost, 'version' | 'packaged' | 'path'>;
  data: DataFolder;
  store: boolean;
  log: Log;
  toWin: ToWin;
  installer: () => Installer;
  site?: string;
  /** The maker's public key as PEM. Updates are off without it, because they couldn't be checked. */
  key?: string;
  mac?: boolean;
  now?: () => number;
}

/**
 * Updates Pelmora if it was downloaded from the maker's website. An installer is downloaded only if the maker's
 * signature list contains it. It is installed only if the downloaded file matches that list too.
 */
export function openUpdates(deps: Deps): Updates {
  const { host, data, store, log, site = SITE, key = UPDATE_KEY, mac = isMac(), now = Date.now } = deps;
  const isDownloaded = host.packaged && !store;
  const isOn = isDownloaded && key !== '';
  const installer = isOn ? deps.installer() : null;
  let ready = '';
  /** The version that the system has failed to install. */
  let notInstalledVersion = '';
  let downloading: Promise<void> | null = null;

  async function findUpdate(): Promise<Found> {
    if (!isOn) return { state: 'error', error: OFF };
    if (ready) return { state: 'ready', version: ready };
    const feed = `${site}/updates/latest.json`;
    const offer = offerOf(await fetchJson(feed));
    const { version } = offer;
    if (!isNewer(version, host.version)) return { state: 'latest', version: host.version };

    const file = offeredFile(offer, mac) ?? { url: '', sha512: '' };
    if (refusedRecently(data.readJSON(REFUSALS, {}), version, file.sha512, now()))
      return { state: 'refused', version };
    const problem = await problemWith(version, file.sha512);
    if (problem === NET_PROBLEM) return { state: 'error', error: OFFLINE };
    if (problem) {
      refuse(version, file.sha512, problem);
      return { state: 'refused', version };
    }
    downloading ??= download(version, { ...file, url: new URL(file.url, feed).href })
      .catch((error: unknown) => log('update download', error))
      .finally(() => (downloading = null));
    return notInstalledVersion === version
      ? { state: 'error', error: notInstalled(version) }
      : { state: 'downloading', version };
  }

  async function problemWith(version: string, sha512: string): Promise<string | null> {
    let list: unknown;
    try {
      list = await fetchJson(`${site}/updates/signatures.json`);
    } catch {
      return NET_PROBLEM;
    }
    return verifyUpdate({ list, sha512, version, current: host.version, publicKey: key });
  }

  function refuse(version: string, sha512: string, reason: string): void {
    log('update refused:', version, reason);
    try {
      data.writeJSON(REFUSALS, rememberRefusal(data.readJSON(REFUSALS, {}), version, sha512, now()));
    } catch (error) {
      log('update refusals', error);
    }
  }

  async function download(version: string, file: OfferedFile): Promise<void> {
    const dir = join(host.path('temp'), 'pelmora-update');
    const path = join(dir, `Pelmora-${version}${mac ? '.zip' : '.exe'}`);
    try {
      // An earlier download can be used again. On a Mac, an update can't be installed while Pelmora runs from the
      // Downloads folder, so it may have to wait.
      let sha512 = await sha512Of(path).catch(() => '');
      if (sha512 !== file.sha512) {
        await rm(dir, { recursive: true, force: true });
        await mkdir(dir, { recursive: true });
        await fetchFile(file.url, path);
        sha512 = await sha512Of(path);
      }
      const problem = await problemWith(version, sha512);
      if (problem === NET_PROBLEM) return log('update:', problem);
      if (problem) {
        refuse(version, file.sha512, problem);
        return await rm(path, { force: true });
      }
    } catch (error) {
      await rm(path, { force: true });
      throw error;
    }
    await installer!.take(path).catch((error: unknown) => {
      notInstalledVersion = version;
      throw error;
    });
    ready = version;
    deps.toWin(UPDATES.onUpdateReady, version);
  }

  return {
    start() {
      if (isDownloaded && !isOn) log('update: this build has no update key; automatic updates are off');
      if (!isOn) return;
      const timed = () => void findUpdate().catch((error: unknown) => log('update check', error));
      setTimeout(timed, FIRST_CHECK).unref();
      setInterval(timed, HOUR).unref();
    },
    async check() {
      if (!isDownloaded) return { state: store ? 'store' : 'dev' };
      const found = await findUpdate().catch((error: unknown): Found => {
        log('update check', error);
        return { state: 'error', error: OFFLINE };
      });
      if (found.state !== 'refused') return found;
      return {
        state: 'error',
        error: `Version ${found.version} is out, but it didn't pass Pelmora's safety check, so it wasn't installed. Pelmora will try again tomorrow, or get it from ${DOWNLOAD_PAGE}.`,
      };
    },
    install() {
      if (!ready || !installer) return { ok: false };
      installer.restart();
      return { ok: true };
    },
    startsAgain: () => installer?.startsAgain() ?? false,
  };
}
