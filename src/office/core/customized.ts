import { fields } from '../../base/core/read.js';
import { BASE_IDS } from './desks.js';
import type { OfficeState } from './state.js';
import { TEMPLATES, typeOf } from './templates/index.js';

/** Whether the owner changed any of the sixteen desks in a way that another type's agents would replace. The office may be one just read. */
export function customized({ team, settings }: { [K in keyof OfficeState]?: unknown }): boolean {
  const template = TEMPLATES[typeOf(fields(fields(settings).biz))];
  return BASE_IDS.some((id) => {
    const [entry, row] = [fields(team)[id], template.agents[id]];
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
