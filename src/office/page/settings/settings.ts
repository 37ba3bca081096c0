import './settings.css';
import { PROV, PROVIDERS, whoCan, type KeyName, type ProviderId } from '../../../ai/core/providers.js';
import { money } from '../../../base/core/money.js';
import { $, h, type Child } from '../../../base/page/dom.js';
import { field, say } from '../../../base/page/kit/controls.js';
import { dialog } from '../../../base/page/kit/dialog.js';
import { numberBox } from '../../../base/page/kit/form.js';
import { LOOKUP_PRICE } from '../../../research/core/price.js';
import { customized } from '../../core/customized.js';
import { changeType } from '../../core/defaults.js';
import { TEMPLATES, typeOf } from '../../core/templates/index.js';
import { office, provide, type OfficeActions } from '../actions.js';
import { changed } from '../events.js';
import { neighbours } from '../neighbours.js';
import { askThenOffer } from '../setup/starter.js';
import { savedKeys, refreshKeys } from '../state/keys.js';
import { S, save } from '../state/office.js';
import { appPart, loginRow, openAppPart, saveAppPart } from './app_part.js';
import { backupLine } from './backup.js';
import {
  bossPart,
  businessPart,
  chosenBoss,
  chosenType,
  nameBox,
  openBusiness,
  typeBox,
} from './business_part.js';
import { missingKey } from './draft.js';
import { forgetLine } from './forget_keys.js';
import { freeStart, markStarted } from './free_start.js';
import { closeButton, errorLine, nothingChanged, watchChanges } from './leave.js';
import { readSections, sections } from './nav.js';
import {
  draft,
  keyBox,
  mainBox,
  openProviders,
  pickTab,
  priceIn,
  priceNames,
  priceOut,
  providersPart,
  rejectedKey,
  stashTab,
} from './providers.js';
import { saveKeys } from './save_keys.js';
import { applyStoreUi } from './store_part.js';
import { askForMeshyKey, meshyKey, sync3d, tripoKey, workshopPart } from './workshop_part.js';

const budget = numberBox({ id: 'setBudget', min: 1, isMoney: true });
const saveButton = h('button.btn.primary#saveSet', { type: 'submit' }, 'Save');

const prices = h(
  'details.fold',
  h('summary', 'Advanced: the prices the meter uses'),
  h(
    'div.stack.set-prices',
    h('div.set-pair', field(priceNames[0], priceIn.field), field(priceNames[1], priceOut.field)),
    h(
      'p.hint',
      `Costs are estimates from these prices, plus ${searchPrices()} and ${LOOKUP_PRICE} per Live Research lookup. ` +
        "Gemini's free tier isn't billed, but the meter shows what it would cost. Each agent can " +
        'have its own limit in the Team tab.',
    ),
  ),
);

/** Returns "about 1¢ per web search on Claude, ½¢ on Grok". */
function searchPrices(): string {
  return whoCan(({ search }) => search)
    .map((id, i) => {
      const { label, search } = PROV[id];
      const price = search === 0.005 ? '½¢' : money(search);
      return i ? `${price} on ${label}` : `about ${price} per web search on ${label}`;
    })
    .join(', ');
}

function part(id: string, title: string, ...content: Child[]): HTMLElement {
  return h(`fieldset#${id}.set-part`, h('legend', title), content);
}

const parts = [
  part('setKeys', 'AI providers', providersPart),
  part('setBusiness', 'Your business', businessPart),
  part('setBoss', 'Your boss in the Master Office', bossPart),
  part('setSpending', 'Spending', field('Monthly limit, all agents ($)', budget.field), prices),
  // Empty fieldsets, which are hidden until their features fill them.
  h('fieldset#rsSet.set-part'),
  part('set3d', '3D Workshop', workshopPart),
  h('fieldset#phoneSet.set-part'),
  h('fieldset#syncSet.set-part'),
  part('setApp', 'App', appPart),
];

const box = dialog({
  id: 'settings',
  title: 'Settings',
  size: 'wide',
  body: sections(parts, freeStart),
  foot: [errorLine, closeButton, saveButton],
  onsubmit: () => void submit(),
});

watchChanges(box, saveAll);

const openSettings: OfficeActions['openSettings'] = async ({ section, provider, hint } = {}) => {
  await refreshKeys().catch(() => savedKeys);
  // An office that sync brought from another computer has everything except the API keys.
  const noKey = !PROVIDERS.some((id) => savedKeys[id]);
  const trouble = noKey ? await plm.keys.trouble().catch(() => '') : '';
  const free = noKey && !S.settings.setupDone;
  freeStart.hidden = !noKey || trouble !== '';
  markStarted(false);
  openProviders(free);
  if (provider && !free) pickTab(provider);
  openBusiness();
  budget.value = S.settings.budget;
  for (const line of [errorLine, backupLine, forgetLine]) say(line);
  if (trouble) say(errorLine, trouble, 'bad');
  else if (!section) say(errorLine, hint);
  openAppPart();
  void sync3d();
  void neighbours.phone?.syncPhones();
  void neighbours.research?.settingsOpen();
  nothingChanged();
  box.hidden = false;
  readSections();
  keyBox.focus({ preventScroll: true });
  if (section === 'meshy') askForMeshyKey(hint);
  if (section === 'research') {
    $('#rsSet').scrollIntoView({ block: 'start' });
    document.querySelector<HTMLElement>('#rsKey')?.focus({ preventScroll: true });
  }
};

function refuse(error: string, field?: HTMLElement | null): false {
  say(errorLine, error, 'bad');
  field?.focus();
  return false;
}

async function submit(): Promise<void> {
  if (saveButton.ariaBusy) return;
  saveButton.ariaBusy = 'true';
  const isFirst = !S.settings.setupDone;
  const saved = await saveAll().finally(() => (saveButton.ariaBusy = null));
  if (!saved || !isFirst) return;
  await askThenOffer();
}

/** Saves all of Settings. Returns false if something is missing or couldn't be saved; Settings then shows what. */
async function saveAll(): Promise<boolean> {
  stashTab();
  await refreshKeys().catch(() => savedKeys);
  say(errorLine);
  const main = mainBox.value as ProviderId;
  const missing = missingKey(draft, savedKeys, main);
  if (missing) return refuse(missing.error, missing.box === 'key' ? keyBox : mainBox);
  const rejected = rejectedKey();
  if (rejected) return refuse(rejected, keyBox);

  const typed: [KeyName, string][] = PROVIDERS.map((id) => [id, draft.key[id] ?? '']);
  const failed = await saveKeys([
    ...typed,
    ['tripo', tripoKey.value.trim()],
    ['meshy', meshyKey.value.trim()],
  ]);
  if (failed) return refuse(failed);
  const research = await neighbours.research?.settingsSave();
  if (research) return refuse(research, document.querySelector<HTMLElement>('#rsKey'));

  await refreshKeys().catch(() => savedKeys);
  const { settings } = S;
  settings.provider = main;
  settings.model = { ...draft.model };
  settings.rates = structuredClone(draft.rates);
  await saveType();
  settings.biz.name = nameBox.value.trim();
  settings.budget = budget.value ?? settings.budget;
  settings.setupDone = true;
  settings.boss = chosenBoss('setBoss');
  const notKept = await saveAppPart();
  save();
  changed('keys', 'brand', 'meter', 'team', 'agents', 'schedules', 'inbox', 'active');
  if (notKept) return refuse(notKept);

  nothingChanged();
  box.hidden = true;
  office.note('Settings saved.');
  return true;
}

async function saveType(): Promise<void> {
  const { biz } = S.settings;
  const type = chosenType();
  if (type === typeOf(biz)) return;
  const { label } = TEMPLATES[type];
  const sure =
    !customized(S) ||
    (await office.confirm({
      title: 'Change the business type?',
      text:
        `All 16 agents get the ${label} names and jobs, and your own changes to agents are replaced. Your inbox, ` +
        'schedules and budgets stay.',
      yes: 'Replace my agents',
    }));
  if (!sure) {
    typeBox.value = typeOf(biz);
    return;
  }
  changeType(S, type);
}

plm.app
  .info()
  .then((info) => info.store && applyStoreUi(loginRow))
  .catch(() => {});

provide({ openSettings });
