import { call, event } from '../../base/core/channels.js';

export interface UpdateCheck {
  state: 'latest' | 'downloading' | 'ready' | 'dev' | 'error' | 'store';
  version?: string;
  error?: string;
}

export const UPDATES = {
  checkUpdate: call<() => UpdateCheck>('app:check-update'),
  installUpdate: call<() => { ok: boolean }>('app:install-update'),
  /** The version that is ready to install. */
  onUpdateReady: event<string>('update-ready'),
};
