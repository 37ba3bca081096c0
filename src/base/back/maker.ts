import { SITE } from '../core/maker.js';

/** Where feedback, counts and reports go. Only a developer's copy may be pointed elsewhere. */
export function makerApi(packaged: boolean): string {
  return (!packaged && process.env.PLM_API) || `${SITE}/api`;
}
