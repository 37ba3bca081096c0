import { spawnSync } from 'node:child_process';
import { SITE, SUPPORT_EMAIL, UPDATE_KEY } from '../../src/base/core/maker.js';

/** Returns what is still missing for a release to owners, each with where to set it. */
export function missingForRelease(platform = process.platform, env = process.env): string[] {
  const mac = platform === 'darwin';
  const missing = [
    [SITE.endsWith('.example'), 'the web site: SITE in src/base/core/maker.ts'],
    [SUPPORT_EMAIL.endsWith('.example'), 'the support address: SUPPORT_EMAIL in src/base/core/maker.ts'],
    [!UPDATE_KEY, 'the update key: UPDATE_KEY in src/base/core/maker.ts'],
    [mac && !hasCertificate(env), 'a Developer ID certificate: in the keychain, or named by CSC_LINK'],
    // macOS refuses to open downloaded applications that Apple hasn't notarized.
    [
      mac && !(env.APPLE_API_KEY || env.APPLE_ID || env.APPLE_KEYCHAIN_PROFILE),
      "access to Apple's notary: APPLE_API_KEY, APPLE_API_KEY_ID and APPLE_API_ISSUER",
    ],
  ] as const;
  return missing.flatMap(([isMissing, what]) => (isMissing ? [what] : []));
}

function hasCertificate({ CSC_LINK, CSC_NAME }: NodeJS.ProcessEnv): boolean {
  if (CSC_LINK || CSC_NAME) return true;
  const { stdout } = spawnSync('security', ['find-identity', '-v', '-p', 'codesigning'], {
    encoding: 'utf8',
  });
  return Boolean(stdout?.includes('Developer ID Application'));
}
