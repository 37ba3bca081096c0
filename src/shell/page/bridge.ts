import type { BridgePort } from '../../base/core/port.js';
import { Z48_CHANNEL, type CallMember, type EventMember, type SyncMember } from '../../base/core/channels.js';
import { PLM } from '../core/plm.js';

declare const host: BridgePort;

type Callback = (...data: unknown[]) => void;
type Member = CallMember<unknown> | SyncMember<unknown> | EventMember<unknown>;

function reach(member: Member): unknown {
  const { kind, channel } = member;
  if (kind === 'sync') return (...args: unknown[]) => host.sync(channel, ...args);
  const clean = member.clean as ((...args: unknown[]) => unknown[]) | undefined;
  if (kind === 'call')
    return (...args: unknown[]) => host.invoke(channel, ...(clean ? clean(...args) : args));
  return (callback: Callback) => host.on(channel, (data) => callback(...(clean ? clean(data) : [data])));
}

const groups = Object.entries(PLM).map(([group, members]) => [
  group,
  Object.fromEntries(Object.entries(members).map(([name, member]) => [name, reach(member as Member)])),
]);

host.expose('plm', {
  ...Object.fromEntries(groups),
  platform: host.uiPlatform ?? host.platform,
  z48: {
    call(name: unknown, ...args: unknown[]) {
      const channel = String(name);
      if (!Z48_CHANNEL.test(channel)) return Promise.reject(new Error('Unknown call.'));
      return host.invoke(channel, ...args);
    },
    on(name: unknown, callback: unknown) {
      const channel = String(name);
      if (Z48_CHANNEL.test(channel) && typeof callback === 'function')
        host.on(channel, (data) => (callback as Callback)(data));
    },
  },
});

// The host blocks requests to foreign addresses. Addresses such as `data:` cause no request, so they are blocked here.
// They would replace the office with an empty page.
navigation.addEventListener('navigate', (event) => {
  const { sameDocument, url } = event.destination;
  if (sameDocument || event.downloadRequest !== null) return;
  if (!['http:', 'https:', 'file:'].includes(new URL(url).protocol)) event.preventDefault();
});
