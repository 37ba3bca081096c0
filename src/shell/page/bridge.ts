import type { BridgePort } from '../../base/page/port.js';
import { PLM } from '../core/plm.js';

declare const host: BridgePort;

host.expose('plm', { platform: host.platform, ...PLM });
