/** What a bridge script gets from the desktop host that runs it, as the global `host`. */
export interface BridgePort {
  platform: string;
  uiPlatform?: string;
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  /**
   * Freezes the page until the answer arrives. During `beforeunload` the call still arrives, but its answer may be
   * null; from `pagehide` on, the call may be lost. To keep the page open, call the event's preventDefault().
   */
  sync(channel: string, ...args: unknown[]): unknown;
  send(channel: string, ...args: unknown[]): void;
  on(channel: string, f: (data: unknown) => void): void;
  /** Adds a frozen global object to the page. */
  expose(name: string, api: object): void;
}
