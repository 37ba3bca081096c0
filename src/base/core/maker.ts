/** The maker's web site. To be set before a release; nothing answers at this address. */
export const SITE = 'https://pelmora.example';
export const DOWNLOAD_PAGE = `${SITE}/download`;
export const SUPPORT_EMAIL = 'support@pelmora.example';
export const SUPPORT_PAGE = `${SITE}/support`;
