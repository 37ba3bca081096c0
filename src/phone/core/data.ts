import { dataFile } from '../../base/core/data_file.js';

/** Copied to another installation only together with the vault, because its keys are needed to read the messages. */
export const PHONE_MAIL = dataFile({ name: 'phone_mail.json', group: 'keys', largestMiB: 64 });
