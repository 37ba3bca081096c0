import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { openDataFolder } from '../../src/base/back/data_folder.js';
import { fileSealing } from '../../src/desktop/back/file_seal.js';
import { openVault } from '../../src/shell/back/vault.js';
import { demoOffers } from './offers.js';
import { demoOffice } from './office.js';
import { demoShop } from './shop.js';

/**
 * Creates a data folder with the sample office and a key for the stand-in AI. Returns the environment variables that
 * make Pelmora use it.
 */
export async function demoFolder(dir: string, fresh: boolean): Promise<Record<string, string>> {
  const documents = join(dir, 'Documents');
  if (fresh) rmSync(dir, { recursive: true, force: true });
  if (!existsSync(join(dir, 'state.json'))) {
    mkdirSync(documents, { recursive: true });
    const seal = fileSealing(() => join(dir, 'seal.key'));
    openVault(
      openDataFolder(() => dir),
      seal,
      () => {},
    ).edit((secrets) => {
      secrets.anthropic = 'demo';
      secrets.perplexity = 'demo';
      secrets.meshy = 'demo';
    });
    writeFileSync(join(dir, 'research.json'), JSON.stringify({ on: true }));
    writeFileSync(join(dir, 'personalize.json'), JSON.stringify(demoOffers()));
    writeFileSync(join(dir, 'money.json'), JSON.stringify(demoShop()));
    writeFileSync(join(dir, 'state.json'), JSON.stringify(await demoOffice(documents)));
  }
  return { PELMORA_DATA: dir, PELMORA_DOCUMENTS: documents };
}
