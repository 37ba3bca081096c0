/** What a bridge script gets from the host that runs it, as the global `host`. */
export interface BridgePort {
  platform: string;
  uiPlatform?: string;
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  /**
   * The page waits for the answer. While the page is being left (`beforeunload`) the call still arrives, but the
   * answer may be null; in `pagehide` and later nothing is sure to arrive. A page that wants to stay calls the
   * event's preventDefault().
   */
  sync(channel: string, ...args: unknown[]): unknown;
  send(channel: string, ...args: unknown[]): void;
  on(channel: string, f: (data: unknown) => void): void;
  /** Installs a frozen page global. */
  expose(name: string, api: object): void;
}
