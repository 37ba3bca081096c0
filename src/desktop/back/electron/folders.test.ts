import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { proposed } from '../../../base/back/dialog_place.js';
import { folder } from './folders.js';

const system = vi.hoisted(() => new Map<string, string>());

vi.mock('electron', () => {
  const known = new Map<string, string>();
  return {
    app: {
      // Like Electron, this asks the system only once, until a path is set.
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

test('a missing Documents folder has a message for the owner, and save dialogs open in the home folder', () => {
  system.set('home', '/home/ann');
  expect(() => folder('documents')).toThrow(
    expect.objectContaining({ plain: true, message: expect.stringContaining("can't find your Documents") }),
  );
  expect(proposed({ path: folder }, 'documents', 'sales.csv')).toBe(join('/home/ann', 'sales.csv'));
});

test('Documents are found at once after OneDrive has moved them while Pelmora runs', () => {
  vi.stubGlobal('process', { ...process, platform: 'win32' });
  system.set('temp', 'C:\\Temp').set('documents', 'C:\\Users\\Ann\\Documents');
  expect(folder('documents')).toBe('C:\\Users\\Ann\\Documents');
  system.set('documents', 'C:\\Users\\Ann\\OneDrive\\Documents');
  expect(folder('documents')).toBe('C:\\Users\\Ann\\OneDrive\\Documents');
});
