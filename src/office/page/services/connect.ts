import type { OfficeApi } from '../../core/context.js';
import { systemPrompt } from '../../core/prompt.js';
import { office } from '../actions.js';
import { startFeatures } from '../api.js';
import { changed, whenChanged } from '../events.js';
import { notifyDone, track } from '../frame/notices.js';
import { neighbours } from '../neighbours.js';
import { A, disableHire, enableHire, IDS, pic } from '../room/agents.js';
import { designerId } from '../runner/designer.js';
import { arrive } from '../runner/deliver.js';
import { fail, walkOver } from '../runner/ends.js';
import { whyNotWork } from '../runner/may_work.js';
import { thumbOf } from '../runner/thumb.js';
import { trimInbox } from '../runner/trim.js';
import { savedKeys, provOf, refreshKeys } from '../state/keys.js';
import { budgetLeft, cost, rollMonth, S, save } from '../state/office.js';
import { countSpend, overBudget } from '../state/spend.js';
import { atWork, mayBill } from '../state/under_way.js';

const api: OfficeApi = {
  S,
  get KS() {
    return savedKeys;
  },
  IDS,
  A,
  save,
  changed,
  whenChanged,
  refreshKeys,
  provOf,
  cost,
  rollMonth,
  budgetLeft,
  overBudget,
  countSpend,
  mayBill,
  atWork,
  systemPrompt: (agent) => systemPrompt(agent, S.settings.biz, new Date()),
  assign: (...job) => office.assign(...job),
  whyNotWork,
  sendBack: (...redo) => office.sendBack(...redo),
  nextInQueue: (agent) => office.nextInQueue(agent),
  fail,
  walkOver,
  trimInbox,
  arrive,
  notifyDone,
  designerId,
  enableHire,
  disableHire,
  note: (...message) => office.note(...message),
  showTab: (tab) => office.showTab(tab),
  showResult: (uid) => office.showResult(uid),
  confirm: (question) => office.confirm(question),
  openView: (item) => office.openView(item),
  openSettings: (options) => office.openSettings(options),
  track,
  pic,
  thumbOf,
};

startFeatures(api);
neighbours.manager?.boot();
