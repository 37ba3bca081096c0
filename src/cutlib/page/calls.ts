import { calls } from '../../base/page/bridge.js';
import type { CutCalls } from '../core/channels.js';

export const cut = calls<CutCalls>('cutlib');
