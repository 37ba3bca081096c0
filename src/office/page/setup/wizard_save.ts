import { customized } from '../../core/customized.js';
import { changeType } from '../../core/defaults.js';
import type { BusinessType } from '../../core/state.js';
import { TEMPLATES, typeOf } from '../../core/templates/index.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { chosenBoss } from '../settings/business_part.js';
import { startOnFreeModel } from '../settings/draft.js';
import { saveKeys } from '../settings/save_keys.js';
import { savedKeys, refreshKeys } from '../state/keys.js';
import { S, save } from '../state/office.js';
import { chooseType, chosenType, nameBox, shareBox } from './business_step.js';
import { check } from './connect_step.js';

/**
 * Saves the wizard's choices, and with `connected` also the tested key. Returns '' or why the key couldn't be
 * saved.
 */
export async function saveChoices(connected: boolean): Promise<string> {
  const { settings } = S;
  const type = await agreedType();
  if (type !== typeOf(settings.biz)) changeType(S, type);
  settings.biz.name = nameBox.value.trim();
  settings.typePicked = true;
  settings.boss = chosenBoss('wzBoss');
  settings.share = shareBox.checked;
  const failed = connected ? await connect() : '';
  save();
  changed('keys', 'brand', 'meter', 'team', 'agents', 'schedules', 'inbox', 'active');
  return failed;
}

async function agreedType(): Promise<BusinessType> {
  const type = chosenType();
  if (type === typeOf(S.settings.biz) || !customized(S)) return type;
  const sure = await office.confirm({
    title: 'Switch your agents?',
    text: `All 16 agents get the ${TEMPLATES[type].label} names and jobs, and your own changes to agents are replaced.`,
    yes: 'Replace my agents',
  });
  // Select the old type again. The next step then shows the right tasks, and the owner isn't asked twice.
  if (!sure) chooseType(typeOf(S.settings.biz));
  return chosenType();
}

async function connect(): Promise<string> {
  const { settings } = S;
  const provider = check.provider();
  const key = check.key();
  if (!provider) return '';
  if (key) {
    const failed = await saveKeys([[provider, key]]);
    if (failed) return failed;
    if (provider === 'gemini') startOnFreeModel(settings);
  }
  await refreshKeys().catch(() => savedKeys);
  settings.provider = provider;
  return '';
}
