import { fields } from '../../base/core/read.js';
import { BASE_IDS } from './desks.js';
import type { BusinessType, OfficeState } from './state.js';
import { TEMPLATES } from './templates/index.js';
import type { BusinessTemplate } from './templates/shapes.js';

/** Whether the owner changed any of the sixteen desks in a way that another type's agents would replace. The office may be one just read. */
export function customized({ team, settings }: { [K in keyof OfficeState]?: unknown }): boolean {
  const template = TEMPLATES[fields(fields(settings).biz).type as BusinessType] as
    BusinessTemplate | undefined;
  return BASE_IDS.some((id) => {
    const [entry, row] = [fields(team)[id], template?.agents[id]];
    if (!entry || !row) return false;
    const { name, role, instr, web, t3d, research } = fields(entry);
    const [own, told, searches, models] = row;
    return (
      name !== own ||
      role !== own ||
      instr !== told ||
      Boolean(web) !== searches ||
      Boolean(t3d) !== models ||
      research !== undefined
    );
  });
}
