import http from 'node:http';
import https from 'node:https';

/** Newer than the types of the oldest Node.js that Pelmora runs on; elsewhere there is no proxy to follow. */
type Node24 = typeof http & { setGlobalProxyFromEnv?: (env: Record<string, string>) => () => void };

/**
 * This computer and its network, such as printers. Of these fetch() understands the names and 127.0.0.1 alone:
 * what is near has to be asked with node:http.
 */
const NEAR = [
  'localhost',
  '127.0.0.1',
  '.local',
  '127.0.0.0-127.255.255.255',
  '10.0.0.0-10.255.255.255',
  '169.254.0.0-169.254.255.255',
  '172.16.0.0-172.31.255.255',
  '192.168.0.0-192.168.255.255',
].join(',');

let proxy = '';
let stop = () => {};

const settings = () => ({ HTTP_PROXY: proxy, HTTPS_PROXY: proxy, NO_PROXY: NEAR });

/** Sends what leaves the network through this proxy from now on; nothing through an empty one. */
export function useProxy(address: string): void {
  const { setGlobalProxyFromEnv } = http as Node24;
  if (address === proxy || !setGlobalProxyFromEnv) return;
  stop();
  proxy = address;
  stop = proxy ? setGlobalProxyFromEnv(settings()) : () => {};
}

/** For a request that wants a connection of its own. */
export function freshAgent(url: string): http.Agent | false {
  if (!proxy) return false;
  const options = { proxyEnv: settings() } as http.AgentOptions;
  return url.startsWith('https:') ? new https.Agent(options) : new http.Agent(options);
}
