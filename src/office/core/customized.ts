import { fields } from '../../base/core/read.js';
import { BASE_IDS } from './desks.js';
import type { OfficeState } from './state.js';
import { TEMPLATES, typeOf } from './templates/index.js';

/**
 * Whether the owner has changed any of the 16 desks in a way that would be lost with another kind of business.
 * The parameter may be unchecked data from a file.
 */
export function customized({ team, settings }: { [K in keyof OfficeState]?: unknown }): boolean {
  const template = TEMPLATES[typeOf(fields(fields(settings).biz))];
  return BASE_IDS.some((id) => {
    const [entry, row] = [fields(team)[id], template.agents[id]];
    if (!entry || !row) return false;
    const { name, role, instr, web, t3d, research } = fields(entry);
    const [templateRole, templateInstr, templateWeb, template3d] = row;
    return (
      name !== templateRole ||
      role !== templateRole ||
      instr !== templateInstr ||
      Boolean(web) !== templateWeb ||
      Boolean(t3d) !== template3d ||
      research !== undefined
    );
  });
}
