import { fields } from '../../base/core/read.js';
import { BASE_IDS } from './desks.js';
import type { BusinessType, OfficeState } from './state.js';
import { TEMPLATES } from './templates/index.js';
import type { BusinessTemplate } from './templates/shapes.js';

/** Whether the owner renamed any of the sixteen desks or changed what it does. The office may be one just read. */
export function customized({ team, settings }: { [K in keyof OfficeState]?: unknown }): boolean {
  const template = TEMPLATES[fields(fields(settings).biz).type as BusinessType] as
    BusinessTemplate | undefined;
  return BASE_IDS.some((id) => {
    const [entry, row] = [fields(team)[id], template?.agents[id]];
    return Boolean(entry && row && (fields(entry).name !== row[0] || fields(entry).instr !== row[1]));
  });
}
