import type { BusinessType } from '../state.js';
import { agency } from './agency.js';
import { contractor } from './contractor.js';
import { ecommerce } from './ecommerce.js';
import { printing3d } from './printing3d.js';
import { realestate } from './realestate.js';
import type { Tasks } from './shapes.js';

/** Ready-made tasks by business type and desk. They fit the role that the business template gives that desk. */
export const LIBRARY: Readonly<Record<BusinessType, Tasks>> = {
  contractor,
  printing3d,
  realestate,
  ecommerce,
  agency,
};
