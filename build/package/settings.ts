export interface Settings {
  /** The maker's web site; new versions are offered below it. */
  site: string;
  /** How the Microsoft Store knows the application; without it no Store package is made. */
  store: { identityName: string; publisher: string; publisherDisplayName: string } | null;
  /** The application's folder, ready for one processor. */
  app: string;
  /** Icons and pictures for the installers. */
  resources: string;
  out: string;
  electron: string;
  /** For trying out, not for owners: a Mac signs it without a certificate. */
  test: boolean;
}

/** The Store's identity is its owner's, from the Partner Center: three variables name it. */
export function storeIdentity(env: NodeJS.ProcessEnv): Settings['store'] {
  const { PELMORA_STORE_NAME, PELMORA_STORE_PUBLISHER, PELMORA_STORE_PUBLISHER_NAME } = env;
  if (!PELMORA_STORE_NAME || !PELMORA_STORE_PUBLISHER || !PELMORA_STORE_PUBLISHER_NAME) return null;
  return {
    identityName: PELMORA_STORE_NAME,
    publisher: PELMORA_STORE_PUBLISHER,
    publisherDisplayName: PELMORA_STORE_PUBLISHER_NAME,
  };
}
