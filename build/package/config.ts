import type { Settings } from './settings.js';

const CAMERA = 'Print watch looks at your printer through the webcam that you pick.';

/** The packager's configuration. Signing certificates come from its own environment variables. */
export function packageConfig({ site, store, resources, out }: Settings): object {
  return {
    appId: 'app.pelmora.desktop',
    productName: 'Pelmora',
    directories: { output: out, buildResources: resources },
    files: ['dist/**', '!dist/.built', '!**/*.map', 'build/tray*.png', 'package.json'],
    // The 3D engine and other programs open files of the application by their paths.
    asar: false,
    npmRebuild: false,
    publish: { provider: 'generic', url: `${site}/updates` },
    win: {
      target: [{ target: 'nsis', arch: ['x64'] }, ...(store ? [{ target: 'appx', arch: ['x64'] }] : [])],
    },
    nsis: { oneClick: true, perMachine: false, deleteAppDataOnUninstall: false },
    appx: store && {
      ...store,
      applicationId: 'Pelmora',
      displayName: 'Pelmora',
      backgroundColor: '#121a31',
      customExtensionsPath: 'build/package/startup_task.xml',
    },
    mac: {
      target: ['dmg', 'zip'].map((target) => ({ target, arch: ['arm64', 'x64'] })),
      category: 'public.app-category.business',
      hardenedRuntime: true,
      entitlements: 'build/package/entitlements.plist',
      entitlementsInherit: 'build/package/entitlements.plist',
      extendInfo: { NSCameraUsageDescription: CAMERA },
    },
  };
}
