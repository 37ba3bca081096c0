import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { proposed } from '../../../base/back/dialog_place.js';
import { folder } from './folders.js';

const system = vi.hoisted(() => new Map<string, string>());

vi.mock('electron', () => {
  const known = new Map<string, string>();
  return {
    app: {
      // As Electron does: the system is asked once, until a path is set.
      getPath(name: string) {
        const path = known.get(name) ?? system.get(name);
        if (!path) throw new Error(`Failed to get '${name}' path`);
        known.set(name, path);
        return path;
      },
      setPath: () => known.clear(),
    },
  };
});

afterEach(() => vi.unstubAllGlobals());

test('a Documents folder that is gone is told in words, and save dialogs begin at home', () => {
  system.set('home', '/home/ann');
  expect(() => folder('documents')).toThrow(
    expect.objectContaining({ plain: true, message: expect.stringContaining("can't find your Documents") }),
  );
  expect(proposed({ path: folder }, 'documents', 'sales.csv')).toBe(join('/home/ann', 'sales.csv'));
});

test('Documents that OneDrive takes over while Pelmora runs are found at once', () => {
  vi.stubGlobal('process', { ...process, platform: 'win32' });
  system.set('temp', 'C:\\Temp').set('documents', 'C:\\Users\\Ann\\Documents');
  expect(folder('documents')).toBe('C:\\Users\\Ann\\Documents');
  system.set('documents', 'C:\\Users\\Ann\\OneDrive\\Documents');
  expect(folder('documents')).toBe('C:\\Users\\Ann\\OneDrive\\Documents');
});
