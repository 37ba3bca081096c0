/** Who makes Pelmora, as owners read it. */
export const MAKER = 'Tarrowby Industries';
/** The maker's web site. To be set before a release; nothing answers at this address. */
export const SITE = 'https://pelmora.example';
export const DOWNLOAD_PAGE = `${SITE}/download`;
export const SUPPORT_EMAIL = 'support@pelmora.example';
export const SUPPORT_PAGE = `${SITE}/support`;
/**
 * The public half of the maker's Ed25519 key for updates, as PEM. To be set before a release: an installed
 * Pelmora without it offers no automatic updates.
 */
export const UPDATE_KEY: string = '';
