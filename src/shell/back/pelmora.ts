/*
 * Starts the back end and connects its parts. Words that have one meaning everywhere in Pelmora:
 *
 * - owner: the person who uses Pelmora.
 * - office: the owner's agents, tasks and results. It is saved as one file.
 * - page: what the owner sees, which runs in the window's browser. It calls the back end through the bridge.
 * - host: Electron or an installed Chromium, which provides the window, the dialogs and the tray.
 * - vault: the file with the owner's keys and other secrets. The operating system encrypts ("seals") it.
 * - draft: the folder of a model that was never saved.
 */
import { registerAi } from '../../ai/back/api.js';
import type { ModuleContext } from '../../base/back/context.js';
import { openDataFolder } from '../../base/back/data_folder.js';
import { openLog } from '../../base/back/log.js';
import { takeBackCutOff } from '../../base/back/replace_together.js';
import { removeCutOff } from '../../base/back/whole_file.js';
import type { DataFile } from '../../base/core/data_file.js';
import { capture, crash, setPrivate } from '../../errreport/back/api.js';
import { applyStaged, quietStart } from '../../ms_store/back/api.js';
import { openInstaller, openUpdates } from '../../updates/back/api.js';
import { watching, webcam } from '../../watch/back/api.js';
import { STATE } from '../core/channels.js';
import { answerApp } from './app_calls.js';
import { answerDrafts, openDrafts } from './drafts/draft_calls.js';
import { appPage, openChannels } from './channels.js';
import { moduleContexts } from './context.js';
import { installationToken } from './feedback.js';
import { early, host, place } from './first.js';
import { failedStart } from './failed_start.js';
import { openFolders, PAGE_FILE } from './folders.js';
import { answerKeys } from './keys.js';
import { macMenuTemplate, offerMoveToApplications } from './window/mac.js';
import { registerModules, tellPartMissing } from './modules.js';
import { answerRest } from './not_yet.js';
import { answerOffice } from './office/office_calls.js';
import { openPageWork } from './page_work.js';
import { applyLoginItem, openPrefs } from './prefs.js';
import { answerServices } from './service_calls.js';
import { openStateFile } from './office/state_file.js';
import { stateThread } from './office/state_thread.js';
import { openUnderWay } from './office/under_way.js';
import { answerStore } from './store_calls.js';
import { hereIn, reopened } from '../../sync/back/api.js';
import { pathsOf } from '../../sync/core/portable.js';
import { answerSync, officeAsk, openSync, sendLastChanges } from './sync_calls.js';
import { mayEnd, quitQuestion } from './window/quit.js';
import { openRestart } from './window/restart.js';
import { trayIcon } from './window/tray.js';
import { openVault, syncCodes } from './vault.js';
import { mainWindow } from './window/window.js';

const PROCESS_CRASHED = ['crashed', 'oom', 'launch-failed', 'integrity-failure'];

const folders = openFolders(host);
const here = () => hereIn(folders.PELMORA, folders.LIB_PHOTOS);
const data = openDataFolder(() => host.path('userData'), {
  paths: pathsOf(here),
  begunAnew: ({ sync }: DataFile) => sync && reopened(data.DATA(), sync),
});
const log = openLog(data.DATA);
for (const parts of early) log(...parts);
// This has to happen before any file of the data folder is opened.
const wholeOffice = takeBackCutOff(data.DATA());
removeCutOff(data.DATA());
const broughtOver = place.store && wholeOffice ? applyStaged(data.DATA(), Date.now(), log) : null;
process.on('uncaughtException', (error) => {
  log('main uncaught', error);
  capture('main', error);
});
process.on('unhandledRejection', (reason) => {
  log('main unhandled', reason);
  capture('main', reason);
});

if (process.platform === 'win32' && !place.store) host.appId('app.pelmora.desktop');

// Only possible before the desktop is ready. If it fails, only the photo AI is missing.
try {
  const { registerScheme } = await import('../../photo/back/api.js');
  registerScheme(host);
} catch (error) {
  log('ai scheme', error);
}
const file = openPrefs(data);
const vault = openVault(data, host.seal, log);
const state = openStateFile(data, log, {
  here,
  write: stateThread(),
  saved: () => sync.touched(),
  reopened: (backup) => reopened(data.DATA(), 'office', 'older', backup),
});
const underWay = openUnderWay(data, log);
const pageWork = openPageWork(log);
const edits: ModuleContext['edits'] = new Map();
const drafts = openDrafts(data, folders, edits, log);
const isAppPage = appPage(PAGE_FILE);
const channels = openChannels(host, isAppPage, log);

const open = { unsaved: state.unsaved, tasks: underWay.tasks, prints: () => watching.prints };
const startHidden = process.argv.includes('--hidden');
const window = mainWindow({
  host,
  data,
  isAppPage,
  ahead: { channel: STATE.load.channel, expected: state.expected },
  staysInTray: () => file.prefs().trayOnClose,
  startHidden,
  quietStart: place.store && !startHidden ? startedByWindows() : undefined,
  onHidden: () => tray.hint(),
  mustAsk: () => quitQuestion(open, true) !== null,
  quit: () => quit(),
  onKept: () => restart.stay(),
  onPageEnds: pageWork.stop,
  onSystemEnds: () => state.finish(),
  onCrash: (ending) => crash('page', ending),
});
const restart = openRestart(host, () => updates.startsAgain());
const ownerAgrees = mayEnd(host, open, window.show);
const quit = async () => {
  if (await ownerAgrees(true)) host.quit();
};
export const openAgain = () => restart.again() || window.show();
const tray = trayIcon(host, window.show, quit);
const ask = officeAsk(window, log);
const sync = openSync(host, data, folders, file, vault, window, ask, log);
const contexts = moduleContexts({
  host,
  data,
  folders,
  channels,
  log,
  file,
  vault,
  pageWork,
  edits,
  toWin: window.toWin,
  showWindow: window.show,
});

const updates = openUpdates({
  host,
  data,
  store: place.store,
  log,
  toWin: window.toWin,
  installer: () => openInstaller(host, restart.quit),
});

answerKeys(channels, vault, log);
answerApp(channels, host, folders, file, log, place.store);
answerOffice(channels, host, folders, state, underWay, data, log);
answerServices(channels, host, window, data, vault, log, place, updates, async () =>
  (await ownerAgrees()) ? updates.install() : { ok: false },
);
answerStore(channels, host, data, window, place, broughtOver, ownerAgrees, restart, log);
answerDrafts(channels, drafts, folders, log);
answerSync(channels, sync, ask, ownerAgrees, restart);
registerAi(contexts.forAi);

// A Mac also sends this event at every launch, even if Pelmora stays in the menu bar.
host.onActivate(() => {
  if (!restart.again() && window.isOpen()) window.show();
});
host.onSystemQuit(() => {
  if (!quitQuestion(open, true)) return true;
  void quit();
  return false;
});
host.onChildGone((type, ending) => {
  if (PROCESS_CRASHED.includes(ending.reason)) crash(type === 'GPU' ? 'gpu' : 'helper', { type, ...ending });
});
setPrivate(() => syncCodes(vault));
host.onWillQuit(() => {
  pageWork.stop();
  state.finish();
});
// Registered last, so that it runs after the jobs were stopped and the office was saved.
sendLastChanges(host, data, sync);

// Not awaited, because Electron becomes ready only after this module has been loaded completely.
start().catch(failedStart);

async function startedByWindows(): Promise<boolean> {
  const { quiet, why } = await quietStart(place.family);
  log('store start:', quiet ? 'quiet,' : 'window,', why);
  return quiet;
}

async function start(): Promise<void> {
  await host.ready();
  if (!wholeOffice) return filesAreHeld();
  setTimeout(() => void drafts.sweepAll(), 15_000).unref();
  host.allowCamera((page, video, audio) => isAppPage(page) && webcam.allows(video, audio));
  if (await offerMoveToApplications(host, file)) return;
  host.macMenu(macMenuTemplate(quit, host.packaged));
  // Before any feature reads its files, because sync may change them.
  await sync.startup(6000).catch((error: unknown) => log('sync startup', error));
  // Before the window opens, because the page may call any module as soon as it loads.
  const failed = await registerModules(contexts.forModule, log);
  await tryPart('phone', startPhones);
  answerRest(channels);
  await tryPart('library photos', cleanPhotos);
  window.open();
  sync.start();
  tray.create();
  updates.start();
  applyLoginItem(host, file.known(), place.store);
  if (failed.length && host.packaged) setTimeout(() => void tellPartMissing(host, place.store), 4000);
}

/**
 * Tells the owner why Pelmora can't start: the files are a mix of two offices, and putting them back fails right now.
 * Any work done with such a mix would be lost.
 */
async function filesAreHeld(): Promise<void> {
  await host.ask({
    type: 'warning',
    title: 'Pelmora',
    message: "Another program is using Pelmora's files.",
    detail:
      'Pelmora was closed while your office was being replaced, and has to put it back as it was first. Close other programs, wait a minute, then start Pelmora again.',
    buttons: ['OK'],
  });
  host.exit(1);
}

/**
 * Runs one part of the startup. If that part is broken or missing, the rest of Pelmora still starts. For the same
 * reason, the shell imports these features only here.
 */
async function tryPart(part: string, begin: () => Promise<void>): Promise<void> {
  await begin().catch((error: unknown) => log(part, error));
}

/** Phones aren't started with the other features, because they need the vault for their secrets. */
async function startPhones(): Promise<void> {
  const { phoneLink } = await import('../../phone/back/api.js');
  const { registerPhones } = await phoneLink();
  registerPhones({
    ...contexts.forModule('phone'),
    vault,
    account: () => installationToken(vault),
    windowOpen: window.isOpen,
  });
}

async function cleanPhotos(): Promise<void> {
  const { cleanPhotosLater } = await import('../../models/back/api.js');
  const { anyUnsaved } = await import('../../editor/back/api.js');
  cleanPhotosLater({
    dir: folders.LIB_PHOTOS,
    models: folders.MODELS_DIR,
    paths: data.paths,
    log,
    hold: () => {
      if (sync.holdCleanup()) return 'sync is still bringing files in';
      // Nobody knows which photos the unsaved models need.
      return anyUnsaved(data.file) && 'unsaved models are kept';
    },
  });
}
