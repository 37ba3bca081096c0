export interface Settings {
  /** The web site of Pelmora's maker. Updates are published under /updates there. */
  site: string;
  /** Pelmora's identity in the Microsoft Store. Without it, no Store package is made. */
  store: { identityName: string; publisher: string; publisherDisplayName: string } | null;
  /** The folder to package, with the modules for one processor type. */
  app: string;
  /** The folder with the installers' icons. */
  resources: string;
  out: string;
  electron: string;
  /** Whether the package is only for testing. On a Mac it then needs no certificate. */
  test: boolean;
}

/**
 * Reads the Store identity from three environment variables. Their values are in the publisher's Partner Center
 * account.
 */
export function storeIdentity(env: NodeJS.ProcessEnv): Settings['store'] {
  const { PELMORA_STORE_NAME, PELMORA_STORE_PUBLISHER, PELMORA_STORE_PUBLISHER_NAME } = env;
  if (!PELMORA_STORE_NAME || !PELMORA_STORE_PUBLISHER || !PELMORA_STORE_PUBLISHER_NAME) return null;
  return {
    identityName: PELMORA_STORE_NAME,
    publisher: PELMORA_STORE_PUBLISHER,
    publisherDisplayName: PELMORA_STORE_PUBLISHER_NAME,
  };
}
