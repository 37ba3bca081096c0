import { BASE_IDS } from './desks.js';
import type { OfficeState } from './state.js';
import { TEMPLATES } from './templates/index.js';

/** Whether the owner renamed any of the sixteen desks or changed what it does. */
export function customized({ team, settings }: OfficeState): boolean {
  const { agents } = TEMPLATES[settings.biz.type];
  return BASE_IDS.some((id) => {
    const [entry, row] = [team[id], agents[id]];
    return Boolean(entry && row && (entry.name !== row[0] || entry.instr !== row[1]));
  });
}
