import { answerPage, type Log } from '../../base/back/context.js';
import type { DataFolder } from '../../base/back/data_folder.js';
import { makerApi } from '../../base/back/maker.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import { DOCUMENTS } from '../../docs/core/channels.js';
import { reportAi } from '../../report_ai/back/api.js';
import { REPORT_AI } from '../../report_ai/core/channels.js';
import type { StorePaths } from '../../ms_store/back/api.js';
import type { Updates } from '../../updates/back/api.js';
import { UPDATES } from '../../updates/core/channels.js';
import { SERVICES } from '../core/channels.js';
import type { Channels } from './channels.js';
import { postTo, sendFeedback } from './feedback.js';
import { notifyOwner } from './notices.js';
import { saveReport } from './support_report.js';
import { usageCounts } from './usage_counts.js';
import type { Vault } from './vault.js';
import type { MainWindow } from './window/window.js';

const docs = () => import('../../docs/back/api.js');

/** Handles the page's calls about documents, reports, feedback, usage counts, notifications and updates. */
export function answerServices(
  channels: Channels,
  host: DesktopHost,
  window: MainWindow,
  data: DataFolder,
  vault: Vault,
  log: Log,
  from: StorePaths,
  updates: Pick<Updates, 'check'>,
  installUpdate: () => Promise<{ ok: boolean }>,
): void {
  const post = postTo(makerApi(host.packaged));
  answerPage(channels, DOCUMENTS, {
    exportDoc: async (kind, title, text, subtitle) =>
      (await docs()).exportDoc(host, log, kind, title, text, subtitle),
    readTextFile: async () => (await docs()).readTextFile(host, log),
  });
  answerPage(channels, REPORT_AI, {
    reportAi: (about, how) => reportAi(host, log, from.store, about, how),
  });
  answerPage(channels, UPDATES, { checkUpdate: updates.check, installUpdate });
  answerPage(channels, SERVICES, {
    feedback: (form) => sendFeedback(form, host.version, data, vault, post),
    track: usageCounts(post),
    notify: (title, body) => notifyOwner(host, window, title, body),
    report: (info) => saveReport(host, data, vault, log, info, from),
  });
}
