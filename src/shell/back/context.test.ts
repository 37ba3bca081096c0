import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openDataFolder } from '../../base/back/data_folder.js';
import { realPath } from '../../base/back/in_dir.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { hereIn } from '../../sync/back/api.js';
import { pathsOf } from '../../sync/core/portable.js';
import { moduleContexts } from './context.js';
import { openFolders } from './folders.js';

test('models and pictures are found by their old paths after OneDrive has moved Documents', () => {
  const dir = tempDir();
  let documents = join(dir, 'Documents');
  const folders = openFolders({ path: (name) => (name === 'documents' ? documents : dir) });
  const paths = pathsOf(() => hereIn(folders.PELMORA, folders.LIB_PHOTOS));
  const shell = { host: {}, channels: {}, file: {}, pageWork: {}, folders };
  const { forAi } = moduleContexts({
    ...shell,
    data: openDataFolder(() => dir, { paths }),
  } as unknown as Parameters<typeof moduleContexts>[0]);

  const [model, picture] = [
    join(folders.MODELS_DIR(), 'lamp', 'model.glb'),
    join(folders.PICS_DIR(), 'a.png'),
  ];
  for (const file of [model, picture]) {
    mkdirSync(join(file, '..'), { recursive: true });
    writeFileSync(file, '');
  }
  const moved = join(dir, 'OneDrive', 'Dokumente');
  mkdirSync(join(dir, 'OneDrive'));
  renameSync(documents, moved);
  documents = moved;

  expect(forAi.inModels(model)).toBe(realPath(join(moved, 'Pelmora', 'Models', 'lamp', 'model.glb')));
  expect(forAi.inPictures(picture)).toBe(realPath(join(moved, 'Pelmora', 'Pictures', 'a.png')));
  expect(forAi.inModels(picture)).toBeNull();
  const copy = join(dir, 'stick', 'Pelmora', 'Models', 'lamp', 'model.glb');
  mkdirSync(join(copy, '..'), { recursive: true });
  writeFileSync(copy, 'older');
  expect(forAi.inModels(copy)).toBeNull();
  expect(forAi.inModels(join(dir, 'model.glb'))).toBeNull();
});
