import { gemName } from './gemini.js';
import { PROVIDER_FACTS, type ProviderId } from './providers.js';

const NAMES: Readonly<Record<string, string>> = {
  'claude-sonnet-5-5': 'Claude Sonnet 5.5',
  'claude-opus-5-5': 'Claude Opus 5.5',
  'claude-haiku-4-5-20251001': 'Claude Haiku 4.5',
  'gpt-5': 'GPT-5',
  'gpt-5-mini': 'GPT-5 mini',
  'gpt-5.6-luna': 'GPT-5.6 Luna',
  'grok-4.3': 'Grok 4.3',
  'grok-4.7': 'Grok 4.7',
  'deepseek-flash': 'DeepSeek Flash',
  'deepseek-v4-pro': 'DeepSeek V4 Pro',
};

/** A model's name as the owner knows it. */
export function modelName(model: string): string {
  return NAMES[model] ?? gemName(model);
}

/** Models that Settings once offered and the service has ended: owners may still have them, and a listed one answers. */
export const ENDED_MODELS: readonly string[] = ['gpt-5', 'gpt-5-mini'];

export function readsPdf(provider: ProviderId, model = ''): boolean {
  return PROVIDER_FACTS[provider].pdf && !/luna/i.test(model) && !ENDED_MODELS.includes(model);
}

/** Short answers need little thought. Models that can't be asked for it refuse such a request. */
export function thinksLess(model: string): boolean {
  return /^(gpt-5(?!.*chat)|gemini-3)/.test(model);
}
