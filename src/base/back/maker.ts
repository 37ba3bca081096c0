import { SITE } from '../core/maker.js';

/** The address for feedback, usage counts and reports. Only a developer's unpackaged copy may use another one. */
export function makerApi(packaged: boolean): string {
  return (!packaged && process.env.PLM_API) || `${SITE}/api`;
}
