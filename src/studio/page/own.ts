import type { OfficeApi } from '../../office/core/context.js';

/** The running office. Set when the page starts. */
export const own = {} as { office: OfficeApi };
