import { join } from 'node:path';
import type { Settings } from './settings.js';

const HERE = import.meta.dirname;
const CAMERA = 'Print watch looks at your printer through the webcam that you pick.';
const NETWORK = 'Pelmora sends prints to the 3D printers in your network and watches them.';

/** The packager's configuration. Signing certificates come from its own environment variables. */
export function packageConfig({ site, store, app, resources, out, electron, test: trial }: Settings): object {
  // Without a certificate the system takes Electron's own libraries for somebody else's.
  const entitlements = join(HERE, trial ? 'entitlements_test.plist' : 'entitlements.plist');
  return {
    appId: 'app.pelmora.desktop',
    productName: 'Pelmora',
    directories: { app, output: out, buildResources: resources },
    electronVersion: electron,
    // The 3D engine and other programs open files of the application by their paths.
    asar: false,
    npmRebuild: false,
    // Nobody may run an installed copy as something else, with the owner's keys at hand.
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
      // An update finds the archive for its processor by the name.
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
