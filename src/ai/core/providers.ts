/** The AI providers, in the order of every list. Back end and page both build on these rows. */
export const PROVIDERS = ['anthropic', 'openai', 'gemini', 'grok', 'deepseek'] as const;
export type ProviderId = (typeof PROVIDERS)[number];

export interface ProviderFacts {
  /** The name the owner sees. */
  label: string;
  /** Its agents may search the web. */
  web: boolean;
  /** It can run the 3D designer, which needs tool calls and eyes. */
  t3d: boolean;
  /** Some of its models read PDFs: see `readsPdf`. */
  pdf: boolean;
  img: boolean;
}

export const PROVIDER_FACTS: Record<ProviderId, ProviderFacts> = {
  anthropic: { label: 'Claude', web: true, t3d: true, pdf: true, img: true },
  openai: { label: 'ChatGPT', web: false, t3d: true, pdf: true, img: true },
  gemini: { label: 'Gemini', web: true, t3d: true, pdf: false, img: true },
  grok: { label: 'Grok', web: true, t3d: true, pdf: false, img: true },
  deepseek: { label: 'DeepSeek', web: false, t3d: false, pdf: false, img: false },
};

/** Every key the vault may hold, in the order Settings shows them. */
export const KEY_NAMES = [...PROVIDERS, 'tripo', 'meshy', 'perplexity'] as const;
export type KeyName = (typeof KEY_NAMES)[number];

export function isProvider(id: unknown): id is ProviderId {
  return (PROVIDERS as readonly unknown[]).includes(id);
}
