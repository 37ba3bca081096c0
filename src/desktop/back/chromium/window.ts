import { basename, dirname } from 'node:path';
import type { Caller, HostWindow, Rect, WindowOptions } from '../host.js';
import type { FromPage } from '../../core/messages.js';
import type { Desk } from './desk.js';
import { Page, type Shared } from './page.js';

const CHECK_EVERY = 1000;

interface Surroundings {
  desk: Desk;
  /** Whether the window can be seen, because there is a display. */
  onScreen: boolean;
  /** The page of the window, which Chromium opens by itself. */
  target: Promise<string>;
  camera(pageUrl: string, video: boolean, audio: boolean): Promise<void>;
  /** Called with an address that the page wanted to open but may not. */
  outside(url: string): void;
  quitting(): boolean;
  /** Called when the owner was asked whether to leave the page, and stays. */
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
  /** The state to which a minimized window returns. */
  #before: State = 'normal';
  #focused = false;
  /**
   * Chromium asks before the page is left. `refused`: the page wants to stay. `navigates`: it is left for another
   * address or a reload, not because the window closes.
   */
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
      // If the browser has ended, the host has already reported it and is quitting.
      if (!around.quitting()) console.error('The window could not be opened:', e);
      around.closed();
    });
  }

  async #open(): Promise<void> {
    const { page, bridge, uiPlatform, bounds, ahead } = this.#options;
    const { site } = this.shared;
    const target = await this.#around.target;
    await this.attach(target, bridge, uiPlatform);
    await this.#setBounds({ left: bounds.x, top: bounds.y, width: bounds.width, height: bounds.height });
    if (this.#around.onScreen) await this.#fit();
    await this.#checkBounds();
    site.mayVisit = (url, frame) => {
      if (frame !== target || this.#options.isPage(site.fileAddress(url))) return true;
      this.#around.outside(url);
      return false;
    };
    site.beforeScripts = async (frame) => {
      if (frame === target && ahead) await this.answerAhead(ahead);
    };
    // Opened with replace(), or the mouse's back button would return to the page that Chromium opened first.
    const url = JSON.stringify(site.open(dirname(page), basename(page)));
    await this.do('Runtime.evaluate', { expression: `location.replace(${url})` });
    setInterval(() => void this.#checkBounds().catch(() => {}), CHECK_EVERY).unref();
  }

  onReady(f: () => void): void {
    this.#ready.then(f, () => {});
  }
  onMoved(f: () => void): void {
    this.#moved.push(f);
  }
  /** Not needed here. Only Windows ends without asking the application to quit. */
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
      if (this.#state === 'minimized') await this.#setBounds({ windowState: this.#before });
      await this.do('Page.bringToFront');
    });
  }
  /** Minimizes the window, because Chromium can't hide it. */
  hide(): void {
    void this.#after(() => this.#setBounds({ windowState: 'minimized' }));
  }
  maximize(): void {
    void this.#after(() => this.#setBounds({ windowState: 'maximized' }));
  }
  reload(): void {
    const { page } = this.#options;
    void this.#after(() =>
      this.do('Page.navigate', { url: this.shared.site.open(dirname(page), basename(page)) }),
    );
  }
  /** Shows one of Chromium's own dialogs over the page. */
  async dialog(kind: string, message: string, proposed = ''): Promise<unknown> {
    await this.#ready;
    const expression = `${kind}(${JSON.stringify(message)}, ${JSON.stringify(proposed)})`;
    const { result } = await this.do<{ result: { value?: unknown } }>('Runtime.evaluate', { expression });
    return result.value;
  }
  /** Closes the window, after asking the page. */
  close(): void {
    void this.#after(() => this.do('Page.close'));
  }

  async #after(f: () => Promise<unknown>): Promise<void> {
    try {
      await this.#ready;
      if (!this.destroyed) await f();
    } catch {
      // The window was closed meanwhile.
    }
  }

  async #setBounds(bounds: Bounds): Promise<void> {
    const { windowId } = await this.#getBounds();
    await this.shared.cdp.call('Browser.setWindowBounds', { windowId, bounds });
    if (bounds.windowState) this.#enter(bounds.windowState);
  }

  /**
   * Makes the window fit on the screen. On this host, the back end doesn't know the screen's size, so the window may be
   * too large. Maximizing it needs a window manager; without one, the window at least gets the screen's size.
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
    await this.#setBounds(screen);
    await this.#setBounds({ windowState: 'maximized' });
  }

  #enter(state: State): void {
    if (state !== 'minimized') this.#before = state;
    this.#state = state;
  }

  #getBounds(): Promise<{ windowId: number; bounds: Bounds }> {
    return this.shared.cdp.call('Browser.getWindowForTarget', { targetId: this.target });
  }

  /** Checks the window's position and state, because Chromium doesn't report when they change. */
  async #checkBounds(): Promise<void> {
    if (this.destroyed) return;
    const { bounds } = await this.#getBounds();
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds;
    const was = this.#bounds;
    const isNormal = windowState === 'normal';
    const isSame = left === was.x && top === was.y && width === was.width && height === was.height;
    if ((isSame || !isNormal) && windowState === this.#state) return;
    this.#enter(windowState);
    if (isNormal) this.#bounds = { x: left, y: top, width, height };
    for (const f of this.#moved) f();
  }

  protected override noticed(message: FromPage, from: Caller): void {
    if (message[0] === 'refuse' && from.main) this.#leaving.refused = true;
    else if (message[0] === 'focus') this.#focused = message[1];
    else if (message[0] === 'open') this.#around.outside(message[1]);
    else if (message[0] === 'camera') void this.#camera(message[1], from.url, message[2], message[3]);
  }

  /** Applies the back end's rule before the page uses the camera. Chromium then refuses whatever wasn't granted. */
  async #camera(id: number, url: string, video: boolean, audio: boolean): Promise<void> {
    await this.#around.camera(url, video, audio).catch(() => {});
    this.answer(id, null);
  }

  protected override loaded(): void {
    this.#leaving = { refused: false, navigates: false };
    // Chromium asks before leaving a page only if somebody has used the page. This counts as such a use.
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
