import { BrowserWindow } from 'electron';
import type { DesktopHost } from '../host.js';
import { permitNothing } from './permissions.js';

export const printPdf: DesktopHost['printPdf'] = async (htmlFile, o) => {
  const window = new BrowserWindow({
    show: false,
    webPreferences: { javascript: false, sandbox: true, partition: 'pdf' },
  });
  try {
    permitNothing(window.webContents.session);
    await window.loadFile(htmlFile);
    return await window.webContents.printToPDF({
      pageSize: o.paper,
      landscape: o.landscape,
      printBackground: o.background,
      preferCSSPageSize: o.cssSize,
      margins: o.margins,
    });
  } finally {
    window.destroy();
  }
};
