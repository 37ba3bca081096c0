/** The maker of Pelmora, as owners see it. */
export const MAKER = 'Tarrowby Industries';
/** The maker's web site. This is a placeholder, to be set before a release. */
export const SITE = 'https://pelmora.example';
export const DOWNLOAD_PAGE = `${SITE}/download`;
export const SUPPORT_EMAIL = 'support@pelmora.example';
export const SUPPORT_PAGE = `${SITE}/support`;
/**
 * The public half of the maker's Ed25519 key for updates, as PEM. To be set before a release: an installed
 * Pelmora without it offers no automatic updates.
 */
export const UPDATE_KEY: string = '';
