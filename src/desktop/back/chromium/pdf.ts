/*
 * Loads a local HTML file in a fresh, windowless Chromium with a temporary profile and returns the
 * printed PDF as bytes. Printing races against one promise that fails when the browser ends or the
 * time limit passes, and the clean-up runs whichever wins.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { PAPERS } from '../../../base/core/paper.js';
import type { PdfOptions } from '../host.js';
import { launch } from './browser.js';

const TIME_LIMIT = 60_000;

/**
 * Prints in a separate browser without a window, which ends afterwards. The browser with Pelmora's window can't open
 * this file, because it loads only what `Site` serves.
 */
export async function printPdf(htmlFile: string, o: PdfOptions, temp: string): Promise<Uint8Array> {
  const profile = mkdtempSync(join(temp, 'pelmora-pdf-'));
  let ended = (): void => {};
  // The executor runs at once, so `ended` already rejects this promise when launch() and the timer
  // receive it.
  const end = new Promise<never>(
    (_done, failed) => (ended = () => failed(new Error('Printing was cut off.'))),
  );
  end.catch(() => {});
  const browser = launch(profile, 'about:blank', { headless: true, onEnd: ended });
  const timer = setTimeout(ended, TIME_LIMIT);
  try {
    return await Promise.race([end, print()]);
  } finally {
    clearTimeout(timer);
    // Ending the browser first matters: a running one could still use the profile that is deleted
    // next.
    await browser.end();
    rmSync(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 50 });
  }

  async function print(): Promise<Uint8Array> {
    // The protocol expects inches: 210 mm become about 8.27.
    const [paperWidth, paperHeight] = PAPERS[o.paper].size.map((mm) => mm / 25.4);
    const { cdp } = browser;
    const { targetId } = await cdp.call<{ targetId: string }>('Target.createTarget', { url: 'about:blank' });
    const { sessionId } = await cdp.call<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    await cdp.call('Emulation.setScriptExecutionDisabled', { value: true }, sessionId);
    await cdp.call('Page.enable', {}, sessionId);
    // Listening starts before the navigation, or a fast load could finish unnoticed and the wait
    // would last until the time limit.
    const loaded = new Promise<void>((done) => cdp.on('Page.loadEventFired', () => done()));
    const { errorText } = await cdp.call<{ errorText?: string }>(
      'Page.navigate',
      { url: pathToFileURL(htmlFile).href },
      sessionId,
    );
    // A failed navigation is reported in the reply instead of rejecting the call.
    if (errorText) throw new Error(errorText);
    await loaded;
    const margins = o.margins;
    const { data } = await cdp.call<{ data: string }>(
      'Page.printToPDF',
      {
        paperWidth,
        paperHeight,
        landscape: o.landscape ?? false,
        printBackground: o.background ?? false,
        preferCSSPageSize: o.cssSize ?? false,
        ...(margins && {
          marginTop: margins.top,
          marginBottom: margins.bottom,
          marginLeft: margins.left,
          marginRight: margins.right,
        }),
      },
      sessionId,
    );
    return new Uint8Array(Buffer.from(data, 'base64'));
  }
}
