import type { HiddenOptions } from '../host.js';
import { Page, type Shared } from './page.js';
import { serveFile } from './served.js';

/** A hidden page, in a browser context of its own that stores nothing and has no network access. */
export class Hidden extends Page {
  readonly #origin: string;

  constructor(shared: Shared, options: HiddenOptions) {
    super(shared);
    this.#origin = new URL(options.url).origin;
    shared.site.origins.set(this.#origin, async (method, url, range) => {
      const { file, ...reply } = options.serve(method, url);
      return file ? serveFile(file, reply, range) : { ...reply, body: new Uint8Array() };
    });
    this.#open(options).catch((e: unknown) => {
      if (!this.destroyed) console.error('The hidden page could not be opened:', e);
    });
  }

  async #open({ url, bridge }: HiddenOptions): Promise<void> {
    const { cdp } = this.shared;
    const { browserContextId } = await cdp.call<{ browserContextId: string }>('Target.createBrowserContext', {
      disposeOnDetach: true,
    });
    await cdp.call('Browser.grantPermissions', { browserContextId, permissions: [] });
    const { targetId } = await cdp.call<{ targetId: string }>('Target.createTarget', {
      url: 'about:blank',
      browserContextId,
      hidden: true,
    });
    // The context is removed only after its page, because Chromium crashes if the context of an open page is removed.
    cdp.on<{ targetId: string }>('Target.targetDestroyed', (gone) => {
      if (gone.targetId === targetId) cdp.tell('Target.disposeBrowserContext', { browserContextId });
    });
    await this.attach(targetId, bridge);
    if (this.destroyed) cdp.tell('Target.closeTarget', { targetId });
    else await this.do('Page.navigate', { url });
  }

  override destroy(): void {
    this.destroyed = true;
    this.shared.site.origins.delete(this.#origin);
    super.destroy();
  }
}
