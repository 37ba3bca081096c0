import type { HiddenOptions } from '../host.js';
import { Page, type Shared } from './page.js';
import { serveFile } from './served.js';

/** A page that nobody sees, in a browser context of its own that keeps nothing and reaches nothing. */
export class Hidden extends Page {
  readonly #origin: string;
  readonly #context: Promise<{ browserContextId: string }>;

  constructor(shared: Shared, options: HiddenOptions) {
    super(shared);
    this.#origin = new URL(options.url).origin;
    shared.site.origins.set(this.#origin, async (method, url, range) => {
      const { file, ...reply } = options.serve(method, url);
      return file ? serveFile(file, reply, range) : { ...reply, body: new Uint8Array() };
    });
    this.#context = shared.cdp.call('Target.createBrowserContext', { disposeOnDetach: true });
    this.#open(options).catch((e: unknown) => {
      if (!this.destroyed) console.error('The hidden page could not be opened:', e);
    });
  }

  async #open({ url, bridge }: HiddenOptions): Promise<void> {
    const { cdp } = this.shared;
    const { browserContextId } = await this.#context;
    await cdp.call('Browser.grantPermissions', { browserContextId, permissions: [] });
    const { targetId } = await cdp.call<{ targetId: string }>('Target.createTarget', {
      url: 'about:blank',
      browserContextId,
      hidden: true,
    });
    await this.attach(targetId, bridge);
    await this.do('Page.navigate', { url });
  }

  override destroy(): void {
    this.destroyed = true;
    this.shared.site.origins.delete(this.#origin);
    // The page ends with it.
    this.#context
      .then((context) => this.shared.cdp.tell('Target.disposeBrowserContext', context))
      .catch(() => {});
  }
}
