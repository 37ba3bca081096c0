import type { ProviderId } from '../../../ai/core/providers.js';
import { h, type Child } from '../../../base/page/dom.js';

/** How to get a key: the button that opens the provider's key page, and what to do there. */
export const HOW_TO: Record<ProviderId, { button: string; steps: [string, string, string] }> = {
  gemini: {
    button: 'Open Google AI Studio',
    steps: [
      'Click **Open Google AI Studio** below and sign in with any Google account.',
      'Click **Create API key**. If Google asks, pick **Create API key in new project**.',
      "Click **Copy** next to your new key and paste it in the box below. It's checked right away.",
    ],
  },
  anthropic: {
    button: 'Open Claude Console',
    steps: [
      'Click **Open Claude Console** below and sign in or create an account.',
      'Under **Billing**, add a few dollars of credit.',
      'Go to **API Keys**, click **Create Key**, then copy it and paste it below.',
    ],
  },
  openai: {
    button: 'Open OpenAI Platform',
    steps: [
      'Click **Open OpenAI Platform** below and sign in. Your ChatGPT login works.',
      'Under **Billing**, add a few dollars of credit.',
      'Go to **API keys**, click **Create new secret key**, then copy it and paste it below.',
    ],
  },
  grok: {
    button: 'Open xAI Console',
    steps: [
      'Click **Open xAI Console** below and sign in.',
      'Under **Billing**, add a few dollars of credit.',
      'Go to **API Keys**, create a key, then copy it and paste it below.',
    ],
  },
  deepseek: {
    button: 'Open DeepSeek Platform',
    steps: [
      'Click **Open DeepSeek Platform** below and sign in.',
      'Under **Top up**, add a few dollars of credit. DeepSeek is the cheapest option but handles text only (no pictures, PDFs or 3D).',
      'Go to **API keys**, create a key, then copy it and paste it below.',
    ],
  },
};

/** Every second piece between the stars is a name on the provider's page. */
export function withBold(text: string): Child[] {
  return text.split('**').map((piece, i) => (i % 2 ? h('strong', piece) : piece));
}
