import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { PROVIDERS, whoCan, type KeyName } from '../../ai/core/providers.js';
import type { ModuleContext } from '../../base/back/context.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import { DOWNLOAD_PAGE } from '../../base/core/maker.js';
import { BUILT } from './folders.js';

/**
 * The features that the back end starts, in this order, by calling register() in `<name>/back/<name>.ts`. Each entry
 * lists the owner's keys that the feature may read with `ctx.keyFor`.
 */
export const MODULES: Readonly<Record<string, readonly KeyName[]>> = {
  engine: ['tripo'],
  models: [],
  editor: [],
  parts: [],
  photos3d: [],
  cad: [],
  motion: [],
  helper: PROVIDERS,
  threed: [...whoCan(({ t3d }) => t3d), 'tripo', 'meshy'],
  photo: [],
  studio: [...whoCan(({ img }) => img), 'meshy'],
  cutlib: [],
  research: ['perplexity', 'gemini'],
  errreport: [],
  personalize: [],
  printer: [],
  money: [],
  watch: whoCan(({ img }) => img),
  bizmgr: [],
};

type Register = (ctx: ModuleContext) => void;

async function load(name: string): Promise<Register> {
  const file = join(BUILT, name, 'back', `${name}.js`);
  return ((await import(pathToFileURL(file).href)) as { register: Register }).register;
}

/** Starts every module and returns the names of those that failed. A broken module never stops the others. */
export async function registerModules(
  contextFor: (name: string) => ModuleContext,
  log: ModuleContext['log'],
  { names = Object.keys(MODULES), loadModule = load } = {},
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
