import { h } from '../../base/page/dom.js';

export const SCISSORS = h('span.cut-sign', { 'aria-hidden': 'true' });
SCISSORS.innerHTML =
  '<svg viewBox="0 0 20 20" width="20" height="20" fill="none" stroke="currentColor" stroke-width="1.9" stroke-linecap="round"><circle cx="4.2" cy="5" r="2.6"/><circle cx="4.2" cy="15" r="2.6"/><path d="M6.4 6.5 18 14.5M6.4 13.5 18 5.5"/></svg>';
