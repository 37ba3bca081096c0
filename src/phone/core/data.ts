import { dataFile } from '../../base/core/data_file.js';

/** Of no use without the phones' secrets, which lie in the vault. */
export const PHONE_MAIL = dataFile({ name: 'phone_mail.json', group: 'keys', largestMiB: 64 });
