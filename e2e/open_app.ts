import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type Browser, type Page } from 'playwright-core';
import type { Plm } from '../src/shell/core/plm.js';
import type { DeskQuestion } from '../src/desktop/back/chromium/desk.js';
import { RESTART_CODE } from '../src/desktop/back/chromium/restart.js';
import type { Json } from '../src/base/core/result.js';
import { fromPortable } from '../src/sync/core/portable.js';
import { DIST } from '../build/build_app.js';
import { makePatient } from './patience.js';

declare global {
  /** Makes `plm` known to code that runs in the page: `page.evaluate(() => plm.keys.status())`. */
  const plm: Plm;
}

const MAIN = join(DIST, 'shell', 'back', 'main.js');
const START_LIMIT = 120_000;
const END_LIMIT = 60_000;

type Asked = Omit<DeskQuestion, 'id'>;

export interface AppOptions {
  /** The data folder, which is kept. Without it, the application gets a new folder, which close() removes. */
  dataDir?: string;
  env?: Record<string, string>;
  /** The stand-in services. Their environment variables tell the application where they are. */
  services?: { env: Record<string, string> };
  /** Answers dialogs in place of the owner: returns paths, a path or the number of a button. */
  answer?: (question: Asked) => unknown;
  args?: string[];
  /** The script to run instead of Pelmora's back end, for tests of the desktop host alone. */
  main?: string;
}

export interface App {
  /** The office page. After a restart it is a different object. */
  readonly page: Page;
  readonly dataDir: string;
  /** The folder that the application uses as the owner's Documents. */
  readonly documents: string;
  /** Reads a JSON file from the data folder. If it refers to other files, returns their paths on this computer. */
  saved<T>(file: string): T;
  /** All requests to the desktop so far: dialogs, notifications and opened addresses. */
  readonly asked: Asked[];
  /** The back end's process. */
  readonly process: ChildProcess;
  /** Returns everything that the back end has printed. */
  readonly output: () => string;
  /** Quits as an owner would, then starts again with the same data. */
  restart(): Promise<void>;
  /** Quits as an owner would and returns the exit code. */
  close(): Promise<number | null>;
}

/** Starts the built application in a real Chromium. */
export async function openApp(options: AppOptions = {}): Promise<App> {
  const dataDir = options.dataDir ?? mkdtempSync(join(tmpdir(), 'pelmora-test-'));
  const documents = join(dataDir, 'Documents');
  mkdirSync(documents, { recursive: true });
  const asked: Asked[] = [];
  let run = await start();

  async function start(): Promise<{ child: ChildProcess; browser: Browser; page: Page; output(): string }> {
    const portFile = join(dataDir, 'browser', 'DevToolsActivePort');
    rmSync(portFile, { force: true });
    const child = spawn(process.execPath, [options.main ?? MAIN, ...(options.args ?? [])], {
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
      env: {
        ...process.env,
        PELMORA_TEST: '1',
        PELMORA_DIST: DIST,
        PELMORA_DATA: dataDir,
        PELMORA_DOCUMENTS: documents,
        XDG_DATA_HOME: join(dataDir, 'home'),
        ...options.services?.env,
        ...options.env,
      },
    });
    let printed = '';
    child.stdout?.on('data', (d: Buffer) => (printed += d.toString()));
    child.stderr?.on('data', (d: Buffer) => (printed += d.toString()));
    child.on('message', (question: DeskQuestion) => {
      if (!('desk' in question)) return;
      const { id, ...what } = question;
      asked.push(what);
      // If Pelmora asks whether to quit although work is in progress, the answer is yes by default.
      void Promise.resolve(options.answer?.(what) ?? (what.desk === 'leave' ? 1 : undefined)).then(
        (answer) => child.connected && child.send({ id, answer }),
      );
    });
    child.on('exit', (code) => {
      // With this code, the application asks to be started again.
      if (code === RESTART_CODE) void start().then((again) => (run = again));
    });
    try {
      const address = await debugAddress(portFile, child);
      const browser = await chromium.connectOverCDP(address, { noDefaults: true, timeout: START_LIMIT });
      const page = await officePage(browser);
      return { child, browser, page, output: () => printed };
    } catch (e) {
      child.kill('SIGKILL');
      throw new Error(`Pelmora did not start: ${String(e)}\n${printed}`, { cause: e });
    }
  }

  async function quit(): Promise<number | null> {
    const { child, browser } = run;
    if (child.exitCode === null && child.signalCode === null) {
      const ended = once(child, 'exit');
      child.kill('SIGTERM');
      const late = setTimeout(() => child.kill('SIGKILL'), END_LIMIT);
      await ended;
      clearTimeout(late);
    }
    await browser.close();
    return child.exitCode;
  }

  return {
    get page() {
      return run.page;
    },
    get process() {
      return run.child;
    },
    dataDir,
    documents,
    saved<T>(file: string) {
      const places = [{ name: 'docs' as const, path: join(documents, 'Pelmora') }];
      const content = JSON.parse(readFileSync(join(dataDir, file), 'utf8')) as Json;
      return fromPortable(content, { places, platform: process.platform }) as T;
    },
    asked,
    output: () => run.output(),
    async restart() {
      await quit();
      run = await start();
    },
    async close() {
      const code = await quit();
      // The browser may still be writing its last files. Unlike rmSync, `rm` lists the folder again for each retry,
      // so it deletes them too.
      if (!options.dataDir)
        await rm(dataDir, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
      return code;
    },
  };
}

/** Returns the address for remote debugging, which Chromium writes to a file in its profile. */
async function debugAddress(file: string, child: ChildProcess): Promise<string> {
  for (const end = Date.now() + START_LIMIT; Date.now() < end; await wait(20)) {
    if (child.exitCode !== null) throw new Error(`it ended with code ${child.exitCode}`);
    try {
      const [port, path] = readFileSync(file, 'utf8').split('\n');
      if (path) return `ws://127.0.0.1:${port}${path}`;
    } catch {
      // not written yet
    }
  }
  throw new Error('Chromium opened no debugging port');
}

async function officePage(browser: Browser): Promise<Page> {
  for (const end = Date.now() + START_LIMIT; Date.now() < end; await wait(20)) {
    const page = browser
      .contexts()
      .flatMap((c) => c.pages())
      .find((p) => p.url().startsWith('https://pelmora.test/'));
    if (!page) continue;
    // Without a listener, Playwright would close the dialog that asks whether to leave the page.
    page.on('dialog', () => {});
    makePatient(page);
    await page.waitForLoadState();
    return page;
  }
  throw new Error('the office page did not open');
}
