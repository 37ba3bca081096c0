import { ENDED } from '../../ai/core/data.js';
import type { DataFile } from '../../base/core/data_file.js';
import { MADE_FILES } from '../../bizmgr/core/data.js';
import { REPORTS } from '../../errreport/core/data.js';
import { PHOTO_INDEX } from '../../models/core/data.js';
import { SHOP_BOOK } from '../../money/core/data.js';
import { OFFICE, OFFICE_BACKUP, UNDER_WAY } from '../../office/core/data.js';
import { DESIGN_USAGE } from '../../parts/core/data.js';
import { OFFERS, OFFERS_MADE } from '../../personalize/core/data.js';
import { PHONE_MAIL } from '../../phone/core/data.js';
import { LEARNED } from '../../photo/core/data.js';
import { PRINTS, SAVED_PRINTERS } from '../../printer/core/data.js';
import { RESEARCH } from '../../research/core/data.js';
import { FIGURES } from '../../threed/core/data.js';
import { REFUSALS } from '../../updates/core/data.js';
import { WATCH, WATCH_HISTORY } from '../../watch/core/data.js';
import { DEVICE, LOCAL_STATE, PENDING_DRAFTS, PREFS_FILE, VAULT, WINDOW } from './data.js';

/** Every file that features keep in the data folder. A file that isn't listed can't be read or written. */
export const DATA_FILES = [
  OFFICE,
  OFFICE_BACKUP,
  UNDER_WAY,
  PREFS_FILE,
  WINDOW,
  VAULT,
  LOCAL_STATE,
  DEVICE,
  PHONE_MAIL,
  SAVED_PRINTERS,
  PRINTS,
  RESEARCH,
  ENDED,
  DESIGN_USAGE,
  REPORTS,
  OFFERS,
  OFFERS_MADE,
  PHOTO_INDEX,
  LEARNED,
  PENDING_DRAFTS,
  SHOP_BOOK,
  WATCH,
  WATCH_HISTORY,
  MADE_FILES,
  FIGURES,
  REFUSALS,
] as const;

export type KeptFile = DataFile<(typeof DATA_FILES)[number]['name']>;
