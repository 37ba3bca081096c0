/** What a bridge script gets from the host that runs it, as the global `host`. */
export interface BridgePort {
  platform: string;
  uiPlatform?: string;
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  sync(channel: string, ...args: unknown[]): unknown;
  send(channel: string, ...args: unknown[]): void;
  on(channel: string, f: (data: unknown) => void): void;
  /** Installs a frozen page global. */
  expose(name: string, api: object): void;
}
