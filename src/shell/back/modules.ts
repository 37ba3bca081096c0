import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { ModuleContext } from '../../base/back/context.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import { DOWNLOAD_PAGE } from '../../base/core/maker.js';
import { BUILT } from './folders.js';

/** The feature modules in the order they start. A new one is its folder and its name here, nothing else. */
export const Z48_MODULES = [
  'printer',
  'cad',
  'motion',
  'phone',
  'research',
  'helper',
  'designs',
  'errreport',
  'personalize',
  'money',
  'photo',
  'watch',
  'cutlib',
  'bizmgr',
];

type Register = (ctx: ModuleContext) => void;

async function load(name: string): Promise<Register> {
  const file = join(BUILT, name, 'back', `${name}.js`);
  // Without the stack: in a build for developers some modules are simply not there yet.
  if (!existsSync(file)) throw `There is no ${name}/back/${name}.`;
  return ((await import(pathToFileURL(file).href)) as { register: Register }).register;
}

/** Starts every module and answers the names of those that failed; one broken module never stops the others. */
export async function registerModules(
  contextFor: (name: string) => ModuleContext,
  log: ModuleContext['log'],
  { names = Z48_MODULES, loadModule = load } = {},
): Promise<string[]> {
  const failed: string[] = [];
  for (const name of names) {
    try {
      const register = await loadModule(name);
      register(contextFor(name));
    } catch (error) {
      failed.push(name);
      log('z48 module', name, error);
    }
  }
  return failed;
}

export async function tellPartMissing(host: Pick<DesktopHost, 'ask'>, store: boolean): Promise<void> {
  const repair = store
    ? 'Open Windows Settings > Apps > Installed apps > Pelmora > Advanced options and click Repair.'
    : `Download Pelmora again from ${DOWNLOAD_PAGE} and install it over this copy.`;
  await host.ask({
    type: 'warning',
    title: 'Pelmora',
    message: 'Part of Pelmora is missing.',
    detail: `Some features may not work. ${repair} Your office and your keys stay as they are.`,
    buttons: ['OK'],
  });
}
