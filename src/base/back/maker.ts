/** The maker's web site. To be set before a release; nothing answers at this address. */
export const SITE = 'https://pelmora.example';
export const DOWNLOAD_PAGE = `${SITE}/download`;

/** Where feedback, counts and reports go. Only a developer's copy may be pointed elsewhere. */
export function makerApi(packaged: boolean): string {
  return (!packaged && process.env.PLM_API) || `${SITE}/api`;
}
