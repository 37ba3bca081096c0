import type { BusinessType } from '../state.js';
import { agency } from './agency.js';
import { contractor } from './contractor.js';
import { ecommerce } from './ecommerce.js';
import { printing3d } from './printing3d.js';
import { realestate } from './realestate.js';
import { MINE, type BusinessContent, type BusinessTemplate, type Sample, type Starter } from './shapes.js';

export { ROOMS } from '../routes.js';
export { HIRES } from './hires.js';
export { MINE } from './shapes.js';

/** All kinds of business, in the order in which the owner sees them. */
const CONTENT: Record<BusinessType, BusinessContent> = {
  contractor,
  printing3d,
  realestate,
  ecommerce,
  agency,
};

function each<T>(part: (content: BusinessContent) => T): Readonly<Record<BusinessType, T>> {
  return Object.fromEntries(Object.entries(CONTENT).map(([type, c]) => [type, part(c)])) as Record<
    BusinessType,
    T
  >;
}

export const TEMPLATES = each<BusinessTemplate>(({ label, agents }) => ({ label, agents }));

/**
 * The business type to use. An office synced from a newer Pelmora may have an unknown type, which counts as a
 * contractor.
 */
export const typeOf = ({ type }: { type?: unknown }): BusinessType =>
  Object.hasOwn(TEMPLATES, String(type)) ? (type as BusinessType) : 'contractor';

/** The team's first tasks, which setup hands out. */
export const STARTER = each<Starter[]>(({ starter }) =>
  starter.map(([id, title, task]) => [id, title, task + MINE]),
);

/** Finished examples that setup shows before any AI key is connected. */
export const SAMPLES = each<Sample[]>(({ samples }) => samples);
