import { join } from 'node:path';
import type { Settings } from './settings.js';

const HERE = import.meta.dirname;
const CAMERA = 'Print watch looks at your printer through the webcam that you pick.';
const NETWORK = 'Pelmora sends prints to the 3D printers in your network and watches them.';

/**
 * Returns the configuration for electron-builder. It finds signing certificates through its own environment
 * variables.
 */
export function packageConfig({ site, store, app, resources, out, electron, test: trial }: Settings): object {
  // Without a certificate, macOS refuses to load Electron's libraries because they seem to come from another
  // developer. The test entitlements allow it.
  const entitlements = join(HERE, trial ? 'entitlements_test.plist' : 'entitlements.plist');
  return {
    appId: 'app.pelmora.desktop',
    productName: 'Pelmora',
    directories: { app, output: out, buildResources: resources },
    electronVersion: electron,
    // No archive: the 3D engine and other programs need real files, which they open by path.
    asar: false,
    npmRebuild: false,
    // These switches would let other programs run their own code as Pelmora, with access to the owner's keys.
    electronFuses: {
      runAsNode: false,
      enableNodeOptionsEnvironmentVariable: false,
      enableNodeCliInspectArguments: false,
    },
    publish: { provider: 'generic', url: `${site}/updates` },
    win: { target: ['nsis', ...(store ? ['appx'] : [])] },
    nsis: { oneClick: true, perMachine: false, deleteAppDataOnUninstall: false },
    appx: store && {
      ...store,
      applicationId: 'Pelmora',
      displayName: 'Pelmora',
      backgroundColor: '#121a31',
      customExtensionsPath: join(HERE, 'startup_task.xml'),
    },
    mac: {
      target: ['dmg', 'zip'],
      // The updater chooses the archive for its processor by this name.
      artifactName: '${productName}-${version}-${arch}.${ext}',
      category: 'public.app-category.business',
      hardenedRuntime: true,
      forceCodeSigning: !trial,
      ...(trial && { identity: '-' }),
      entitlements,
      entitlementsInherit: entitlements,
      extendInfo: { NSCameraUsageDescription: CAMERA, NSLocalNetworkUsageDescription: NETWORK },
    },
  };
}
