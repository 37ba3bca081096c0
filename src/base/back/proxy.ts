import http from 'node:http';
import https from 'node:https';

/**
 * The oldest Node.js that Pelmora runs on lacks this function, and so do the types. Pelmora doesn't use a proxy there.
 */
type Node24 = typeof http & { setGlobalProxyFromEnv?: (env: Record<string, string>) => () => void };

let proxy = '';
let stop = () => {};

const settings = () => ({ HTTP_PROXY: proxy, HTTPS_PROXY: proxy, NO_PROXY: 'localhost,127.0.0.1' });

/**
 * Sends every later fetch() through this proxy. An empty address turns it off. Requests with node:http stay direct,
 * because they also reach printers and other devices in the owner's network.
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

/**
 * Returns the agent for a node:http request to the internet, which has to use the proxy if there is one. Without a
 * proxy, it returns `false`, which makes Node open a new connection.
 */
export function freshAgent(url: string): http.Agent | false {
  if (!proxy) return false;
  const options = { proxyEnv: settings() } as http.AgentOptions;
  return url.startsWith('https:') ? new https.Agent(options) : new http.Agent(options);
}
