import http from 'node:http';
import https from 'node:https';

/** Newer than the types of the oldest Node.js that Pelmora runs on; elsewhere there is no proxy to follow. */
type Node24 = typeof http & { setGlobalProxyFromEnv?: (env: Record<string, string>) => () => void };

let proxy = '';
let stop = () => {};

const settings = () => ({ HTTP_PROXY: proxy, HTTPS_PROXY: proxy, NO_PROXY: 'localhost,127.0.0.1' });

/**
 * Every fetch() goes through this proxy from now on; with an empty one, none does. Requests of node:http stay direct:
 * printers and other devices of the owner's network are asked with them.
 */
export function useProxy(address: string): void {
  const { setGlobalProxyFromEnv } = http as Node24;
  if (address === proxy || !setGlobalProxyFromEnv) return;
  stop();
  stop = () => {};
  proxy = address;
  if (!proxy) return;
  const direct = [http.globalAgent, https.globalAgent] as const;
  stop = setGlobalProxyFromEnv(settings());
  [http.globalAgent, https.globalAgent] = direct;
}

/** For a node:http request that leaves the owner's network, on a connection of its own. */
export function freshAgent(url: string): http.Agent | false {
  if (!proxy) return false;
  const options = { proxyEnv: settings() } as http.AgentOptions;
  return url.startsWith('https:') ? new https.Agent(options) : new http.Agent(options);
}
