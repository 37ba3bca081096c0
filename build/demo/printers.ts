import { chmodSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startBambu } from '../../e2e/services/printers/bambu.js';
import { startMoonraker } from '../../e2e/services/printers/moonraker.js';
import { startOctoPrint } from '../../e2e/services/printers/octoprint.js';
import { seen } from '../../e2e/services/printers/seen.js';
import { openDataFolder } from '../../src/base/back/data_folder.js';
import { fileSealing } from '../../src/desktop/back/file_seal.js';
import { fetchedSlicer } from '../../src/engine/fixtures/real_slicer.js';
import { Prints } from '../../src/printer/back/prints.js';
import { SavedPrinters } from '../../src/printer/back/saved_printers.js';
import { printsOn } from './shop.js';
import { demoWatch } from './watch.js';

/**
 * Starts three stand-in printers. Two are printing, and one of these prints has failed. Also sets up a slicer: the
 * real PrusaSlicer if it was fetched for the tests.
 */
export async function demoPrinters(dir: string) {
  const [ruby, pearl, olive] = await Promise.all([
    startOctoPrint({ seconds: 7200 }),
    startBambu({ seconds: 7200 }),
    startMoonraker({ seconds: 7200 }),
  ]);
  pearl.machine.start('Moon lamp', 0.64);
  pearl.camera.picture = seen('fine');
  olive.machine.start('fox_planter.gcode', 0.38);
  olive.camera.picture = seen('spaghetti');
  ruby.camera.picture = seen('empty');
  const seal = fileSealing(() => join(dir, 'seal.key'));
  // The stand-ins get new addresses at each start, so the old list of printers is deleted.
  rmSync(join(dir, 'printers.json'), { force: true });
  const saved = new SavedPrinters({ ...openDataFolder(() => dir), seal, toWin() {} });
  const first = saved.save({
    kind: 'octoprint',
    name: 'Ruby',
    address: ruby.address,
    secret: ruby.key,
    model: 'ender3',
  });
  const { address, serial, code: secret } = pearl;
  const { id } = saved.save({ kind: 'bambu', name: 'Pearl', address, serial, secret, model: 'bambu_a1' });
  saved.update(id, { fp: pearl.certificate.fp });
  const prints = new Prints({ ...openDataFolder(() => dir), log: () => {} });
  const lamp = prints.newPrint(id, 'Moon lamp', printsOn(dir, id));
  prints.keep({ ...lamp, file: 'Moon lamp', started: Date.now() });
  saved.save({ kind: 'moonraker', name: 'Olive', address: olive.address, secret: olive.key, model: 'voron' });
  await demoWatch(dir, { ruby: first.id, pearl: id });
  return {
    env: { PLM_TEST_PRINTER_PORTS: pearl.ports.join(), ...slicerIn(join(dir, 'Programs')) },
    close: () => Promise.all([ruby, pearl, olive].map((printer) => printer.close())),
  };
}

function slicerIn(root: string): Record<string, string> {
  const real = fetchedSlicer();
  if (!real) return {};
  const exe = join(root, 'PrusaSlicer', 'prusa-slicer.exe');
  mkdirSync(join(root, 'PrusaSlicer'), { recursive: true });
  writeFileSync(exe, `#!/bin/sh\nexec '${real}' "$@"\n`);
  chmodSync(exe, 0o755);
  return { PLM_TEST_SLICER_ROOT: root };
}
