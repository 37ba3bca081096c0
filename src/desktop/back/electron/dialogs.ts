import { dialog, type BrowserWindow, type MessageBoxOptions, type OpenDialogOptions } from 'electron';
import type { Box, DesktopHost } from '../host.js';

let main: BrowserWindow | undefined;

/** Makes this window the parent of all later dialogs. */
export function ownDialogs(window: BrowserWindow): void {
  main = window;
}

function parentWindow(): BrowserWindow | undefined {
  return main?.isDestroyed() === false ? main : undefined;
}

/** `noLink` gives plain buttons in the given order on Windows, too. */
export function boxOptions(box: Box): MessageBoxOptions {
  return { ...box, noLink: true };
}

export const dialogs: Pick<DesktopHost, 'openFile' | 'saveFile' | 'ask'> = {
  async openFile({ title, dir, filters, folder, many }) {
    const properties: OpenDialogOptions['properties'] = [folder ? 'openDirectory' : 'openFile'];
    if (many) properties.push('multiSelections');
    const options = { title, defaultPath: dir, filters, properties };
    const over = parentWindow();
    const { filePaths } = await (over
      ? dialog.showOpenDialog(over, options)
      : dialog.showOpenDialog(options));
    return filePaths;
  },
  async saveFile({ title, path, filters }) {
    const options = { title, defaultPath: path, filters };
    const over = parentWindow();
    const { filePath } = await (over ? dialog.showSaveDialog(over, options) : dialog.showSaveDialog(options));
    return filePath || null;
  },
  async ask(box) {
    const over = parentWindow();
    const options = boxOptions(box);
    const { response } = await (over ? dialog.showMessageBox(over, options) : dialog.showMessageBox(options));
    return response;
  },
};
