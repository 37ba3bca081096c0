import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { proposed } from '../../../base/back/dialog_place.js';
import { folder } from './folders.js';

vi.mock('electron', () => ({
  app: {
    getPath(name: string) {
      if (name !== 'home') throw new Error(`Failed to get '${name}' path`);
      return '/home/ann';
    },
  },
}));

test('a Documents folder that is gone is told in words, and save dialogs begin at home', () => {
  expect(() => folder('documents')).toThrow(
    expect.objectContaining({ plain: true, message: expect.stringContaining("can't find your Documents") }),
  );
  expect(proposed({ path: folder }, 'documents', 'sales.csv')).toBe(join('/home/ann', 'sales.csv'));
});
