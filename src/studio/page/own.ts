import type { OfficeApi } from '../../office/core/context.js';

/** The running office, from the page's start on. */
export const own = {} as { office: OfficeApi };
