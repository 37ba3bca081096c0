import { basename, dirname } from 'node:path';
import type { Caller, HostWindow, Rect, WindowOptions } from '../host.js';
import type { FromPage } from '../../core/messages.js';
import type { Desk } from './desk.js';
import { Page, type Shared } from './page.js';

const LOOK_EVERY = 1000;

interface Surroundings {
  desk: Desk;
  /** Somebody may look at it. */
  onScreen: boolean;
  /** The window's first target: Chromium opens it by itself. */
  target: Promise<string>;
  camera(pageUrl: string, video: boolean, audio: boolean): Promise<void>;
  /** An address that the page wants to go to and may not. */
  outside(url: string): void;
  quitting(): boolean;
  /** The question whether to leave was answered: the page stays. */
  kept(): void;
  closed(): void;
}

type State = 'normal' | 'minimized' | 'maximized' | 'fullscreen';
interface Bounds {
  left?: number;
  top?: number;
  width?: number;
  height?: number;
  windowState?: State;
}

export class Window extends Page implements HostWindow {
  readonly #options: WindowOptions;
  readonly #around: Surroundings;
  readonly #ready: Promise<void>;
  readonly #moved: (() => void)[] = [];
  #onClose: () => 'close' | 'keep' = () => 'close';
  #bounds: Required<Rect>;
  #state: State = 'normal';
  /** What it goes back to when it is no longer minimised. */
  #before: State = 'normal';
  #focused = false;
  /** What the next question of Chromium's whether to leave is about. */
  #leaving = { refused: false, navigates: false };
  #asking = false;

  constructor(shared: Shared, options: WindowOptions, around: Surroundings) {
    super(shared);
    this.#options = options;
    this.#around = around;
    this.#bounds = { x: 0, y: 0, ...options.bounds };
    for (const event of ['Page.frameRequestedNavigation', 'Page.frameStartedNavigating'])
      this.hear<{ frameId: string }>(event, (e) => {
        if (e.frameId === this.target) this.#leaving.navigates = true;
      });
    this.hear<{ type: string }>('Page.javascriptDialogOpening', (e) => {
      if (e.type === 'beforeunload') void this.#mayLeave();
    });
    this.hear<{ result: boolean }>('Page.javascriptDialogClosed', (e) => this.#answered(e.result));
    this.#ready = this.#open();
    this.#ready.catch((e: unknown) => {
      // Without a browser the host has said so and is quitting.
      if (!around.quitting()) console.error('The window could not be opened:', e);
      around.closed();
    });
  }

  async #open(): Promise<void> {
    const { page, bridge, uiPlatform, bounds, ahead } = this.#options;
    const { site } = this.shared;
    const target = await this.#around.target;
    await this.attach(target, bridge, uiPlatform);
    await this.#place({ left: bounds.x, top: bounds.y, width: bounds.width, height: bounds.height });
    if (this.#around.onScreen) await this.#fit();
    await this.#look();
    site.mayVisit = (url, frame) => {
      if (frame !== target || this.#options.isPage(site.fileAddress(url))) return true;
      this.#around.outside(url);
      return false;
    };
    site.beforeScripts = async (frame) => {
      if (frame === target && ahead) await this.answerAhead(ahead);
    };
    // The mouse's back button would leave for the page that Chromium opened first.
    const url = JSON.stringify(site.open(dirname(page), basename(page)));
    await this.do('Runtime.evaluate', { expression: `location.replace(${url})` });
    setInterval(() => void this.#look().catch(() => {}), LOOK_EVERY).unref();
  }

  onReady(f: () => void): void {
    this.#ready.then(f, () => {});
  }
  onMoved(f: () => void): void {
    this.#moved.push(f);
  }
  /** Elsewhere than on Windows the system asks to quit. */
  onSystemEnds(): void {}
  onClose(f: () => 'close' | 'keep'): void {
    this.#onClose = f;
  }
  state(): ReturnType<HostWindow['state']> {
    const minimized = this.#state === 'minimized';
    return {
      bounds: this.#bounds,
      visible: !minimized,
      focused: this.#focused && !minimized,
      minimized,
      maximized: this.#state === 'maximized',
    };
  }

  show(): void {
    void this.#after(async () => {
      if (this.#state === 'minimized') await this.#place({ windowState: this.#before });
      await this.do('Page.bringToFront');
    });
  }
  /** Chromium can't hide a window. */
  hide(): void {
    void this.#after(() => this.#place({ windowState: 'minimized' }));
  }
  maximize(): void {
    void this.#after(() => this.#place({ windowState: 'maximized' }));
  }
  reload(): void {
    const { page } = this.#options;
    void this.#after(() =>
      this.do('Page.navigate', { url: this.shared.site.open(dirname(page), basename(page)) }),
    );
  }
  /** One of Chromium's own dialogs, over the page. */
  async dialog(kind: string, message: string, proposed = ''): Promise<unknown> {
    await this.#ready;
    const expression = `${kind}(${JSON.stringify(message)}, ${JSON.stringify(proposed)})`;
    const { result } = await this.do<{ result: { value?: unknown } }>('Runtime.evaluate', { expression });
    return result.value;
  }
  /** Closes it after asking the page. */
  close(): void {
    void this.#after(() => this.do('Page.close'));
  }

  async #after(f: () => Promise<unknown>): Promise<void> {
    try {
      await this.#ready;
      if (!this.destroyed) await f();
    } catch {
      // the window closed meanwhile
    }
  }

  async #place(bounds: Bounds): Promise<void> {
    const { windowId } = await this.#where();
    await this.shared.cdp.call('Browser.setWindowBounds', { windowId, bounds });
    if (bounds.windowState) this.#enter(bounds.windowState);
  }

  /**
   * The back end knows no screen sizes on this host, so the window may have come out too large.
   * Without a window manager it can't be maximised: then it at least has the screen's size.
   */
  async #fit(): Promise<void> {
    const { width, height } = this.#options.bounds;
    const { result } = await this.do<{ result: { value: Required<Omit<Bounds, 'windowState'>> } }>(
      'Runtime.evaluate',
      {
        expression:
          '({ left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight })',
        returnByValue: true,
      },
    );
    const screen = result.value;
    if (width <= screen.width && height <= screen.height) return;
    await this.#place(screen);
    await this.#place({ windowState: 'maximized' });
  }

  #enter(state: State): void {
    if (state !== 'minimized') this.#before = state;
    this.#state = state;
  }

  #where(): Promise<{ windowId: number; bounds: Bounds }> {
    return this.shared.cdp.call('Browser.getWindowForTarget', { targetId: this.target });
  }

  /** Chromium doesn't tell when its window was moved. */
  async #look(): Promise<void> {
    if (this.destroyed) return;
    const { bounds } = await this.#where();
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds;
    const was = this.#bounds;
    const normal = windowState === 'normal';
    const same = left === was.x && top === was.y && width === was.width && height === was.height;
    if ((same || !normal) && windowState === this.#state) return;
    this.#enter(windowState);
    if (normal) this.#bounds = { x: left, y: top, width, height };
    for (const f of this.#moved) f();
  }

  protected override noticed(message: FromPage, from: Caller): void {
    if (message[0] === 'refuse' && from.main) this.#leaving.refused = true;
    else if (message[0] === 'focus') this.#focused = message[1];
    else if (message[0] === 'open') this.#around.outside(message[1]);
    else if (message[0] === 'camera') void this.#camera(message[1], from.url, message[2], message[3]);
  }

  /** The page asks the rule first; Chromium then refuses whatever wasn't granted. */
  async #camera(id: number, url: string, video: boolean, audio: boolean): Promise<void> {
    await this.#around.camera(url, video, audio).catch(() => {});
    this.answer(id, null);
  }

  protected override loaded(): void {
    this.#leaving = { refused: false, navigates: false };
    // Chromium asks before it leaves a page only once somebody has touched it.
    this.do('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {});
    super.loaded();
  }

  protected override closed(): void {
    this.#around.closed();
  }

  async #mayLeave(): Promise<void> {
    const { refused, navigates } = this.#leaving;
    this.#leaving = { refused: false, navigates: false };
    const answer = (accept: boolean) => this.do('Page.handleJavaScriptDialog', { accept }).catch(() => {});
    if (!navigates && !this.#around.quitting() && this.#onClose() === 'keep') {
      await answer(false);
      return;
    }
    if (!refused) return void answer(true);
    this.#asking = true;
    const button = this.#around.desk.leave(this.#options.leave);
    if (button) await answer((await button) !== 0);
  }

  #answered(leaves: boolean): void {
    if (!this.#asking) return;
    this.#asking = false;
    if (leaves) return;
    this.#around.kept();
    this.#options.onKept();
  }
}
