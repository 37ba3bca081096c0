import { PROVIDERS } from './providers.js';
import { FAILURE_WORDS } from './request.js';

const providers = PROVIDERS.join('|');
const failures = FAILURE_WORDS.join('|');

/** Every event that usage counts may contain. No other usage data leaves the computer. */
const EVENTS = new RegExp(
  `^(?:${[
    'open|result|starter|about|chat|library|knowledge|backup|photos|spin',
    'export:(?:docx|pdf)',
    'setup:(?:demo|done|later)',
    'setup:biz:(?:contractor|printing3d|realestate|ecommerce|agency)',
    `setup:key-(?:ok|fail):(?:${providers})(?::(?:${failures}|switched|keyonly))?`,
    `fail:(?:${failures})`,
    'gemini:switch',
    'guide:(?:start|done|skip:[a-z]{2,20})',
    'task:(?:0[1-9]|1[0-7])',
    'studio:[a-z0-9_]{2,30}',
  ].join('|')})$`,
);

export function isUsageEvent(name: string): boolean {
  return EVENTS.test(name);
}
