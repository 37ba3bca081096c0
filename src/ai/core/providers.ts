import { listed } from '../../base/core/listed.js';
import type { Shape } from './pictures.js';

/** How a model's requests differ from those of the provider's other models. */
export interface Ways {
  noPdf?: boolean;
  /**
   * The model accepts the setting to think less, which is enough for short answers. Other models refuse requests with
   * it.
   */
  thinksLess?: boolean;
  /** In chat completions, the model accepts tools only if thinking is turned off. */
  thinksNotWithTools?: boolean;
}

/** One model, with its estimated price in US dollars per million tokens, input and output. */
export interface Model extends Ways {
  name: string;
  price: readonly [number, number];
  /** An introductory price, and when it ends. */
  first?: { price: readonly [number, number]; until: number };
  /** Shown next to the model in Settings. */
  note?: string;
  /**
   * Set if Settings doesn't offer the model: 'typed' if owners may have typed its name, 'ended' if the provider has
   * discontinued it.
   */
  left?: 'typed' | 'ended';
  /**
   * The model may replace another one of its provider that is slow or used up: always, or only where no 3D model is
   * built.
   */
  standsIn?: 'always' | 'not in 3D';
}

interface Facts {
  /** The name the owner sees. */
  label: string;
  /** The company that bills the owner. */
  co: string;
  /**
   * Background and text color of the provider's tag. Each provider has its own, so that owners see at a glance which
   * agent runs on which.
   */
  colors: readonly [string, string];
  /** Base URL of the API. The owner's key is sent nowhere else. */
  api: string;
  /** The request field that limits the length of an answer. */
  cap: 'max_tokens' | 'max_completion_tokens';
  /** In the order of Settings. The first one is the default. */
  models: Readonly<Record<string, Model>>;
  /** For models that aren't listed in `models`, but whose names owners may have typed. */
  others?: (model: string) => Ways;
  /** US dollars for one web search. */
  search: number;
  /** Can run the 3D designer, which needs tool calls and image input. */
  t3d: boolean;
  pdf: boolean;
  /** Tokens for one picture from a camera. Null if the provider can't look at pictures. */
  img: number | null;
  /** How the provider makes pictures, and their price in US dollars. Null if it makes none. */
  draws: {
    by: 'images' | 'google';
    model: string;
    price: Readonly<Record<Shape, number>>;
    /** Shown after the price. */
    note: string;
  } | null;
  /** The provider offers free keys. */
  free: boolean;
  /** The page where the owner makes a key, the button that opens it, and what to do there. */
  keyUrl: string;
  keyPage: string;
  steps: readonly [string, string, string];
  /** Shown below the key in Settings. */
  help: string;
}

/**
 * The format of the provider's API: chat completions, as with nearly all providers, or Anthropic's Messages. `web` is
 * how its agents search the web while they work, or null if they can't.
 */
type Speech =
  { speaks: 'chat'; web: 'google' | 'responses' | null } | { speaks: 'messages'; web: 'tool' | null };

export type Provider = Facts & Speech;

/**
 * The AI providers, in the order of every list. To add a provider, add an entry here: its requests, prices and texts
 * all come from this table.
 */
const TABLE = {
  anthropic: {
    label: 'Claude',
    co: 'Anthropic',
    colors: ['#f6dfd0', '#7d3f1d'],
    api: 'https://api.anthropic.com',
    speaks: 'messages',
    cap: 'max_tokens',
    models: {
      'claude-sonnet-5-5': { name: 'Claude Sonnet 5.5', price: [2, 10] },
      'claude-opus-5-5': { name: 'Claude Opus 5.5', price: [4, 20] },
      'claude-haiku-4-5-20251001': { name: 'Claude Haiku 4.5', price: [1, 5] },
    },
    web: 'tool',
    search: 0.01,
    t3d: true,
    pdf: true,
    img: 590,
    draws: null,
    free: false,
    keyUrl: 'https://console.anthropic.com/settings/keys',
    keyPage: 'Open Claude Console',
    steps: [
      'Click **Open Claude Console** below and sign in or create an account.',
      'Under **Billing**, add a few dollars of credit.',
      'Go to **API Keys**, click **Create Key**, then copy it and paste it below.',
    ],
    help: 'Create a key at console.anthropic.com → API Keys.',
  },
  openai: {
    label: 'ChatGPT',
    co: 'OpenAI',
    colors: ['#d7ebe2', '#1d5c47'],
    api: 'https://api.openai.com/v1',
    speaks: 'chat',
    cap: 'max_completion_tokens',
    models: {
      'gpt-5.6-luna': {
        name: 'GPT-5.6 Luna',
        price: [0.2, 1.2],
        noPdf: true,
        thinksLess: true,
        thinksNotWithTools: true,
      },
      'gpt-5': { name: 'GPT-5', price: [1.25, 10], thinksLess: true, left: 'ended' },
      'gpt-5-mini': { name: 'GPT-5 mini', price: [0.25, 2], thinksLess: true, left: 'ended' },
      'gpt-4.1-mini': { name: 'GPT-4.1 mini', price: [0.4, 1.6], left: 'typed' },
    },
    others: (model) => ({
      noPdf: /luna/i.test(model),
      thinksLess: /^gpt-5(?!.*chat)/.test(model),
      thinksNotWithTools: model.startsWith('gpt-5.6'),
    }),
    web: null,
    search: 0,
    t3d: true,
    pdf: true,
    img: 770,
    draws: {
      by: 'images',
      model: 'gpt-image-2',
      price: { square: 0.053, portrait: 0.08, landscape: 0.08 },
      note: 'Attach pictures to use them as a reference or to change them.',
    },
    free: false,
    keyUrl: 'https://platform.openai.com/api-keys',
    keyPage: 'Open OpenAI Platform',
    steps: [
      'Click **Open OpenAI Platform** below and sign in. Your ChatGPT login works.',
      'Under **Billing**, add a few dollars of credit.',
      'Go to **API keys**, click **Create new secret key**, then copy it and paste it below.',
    ],
    help: 'Create a key at platform.openai.com → API keys.',
  },
  gemini: {
    label: 'Gemini',
    co: 'Google',
    colors: ['#dce6f7', '#1f4fa0'],
    api: 'https://generativelanguage.googleapis.com/v1beta/openai',
    speaks: 'chat',
    cap: 'max_tokens',
    models: {
      'gemini-3.6-flash': {
        name: 'Gemini 3.6 Flash',
        price: [1.5, 7.5],
        thinksLess: true,
        standsIn: 'always',
        note: 'free key: about 20 requests a day',
      },
      'gemini-3.8-flash': {
        name: 'Gemini 3.8 Flash',
        price: [1.5, 7.5],
        first: { price: [0.75, 3.75], until: Date.UTC(2027, 0, 1) },
        thinksLess: true,
        standsIn: 'always',
        note: 'newest; free key: about 20 a day, can be slow',
      },
      'gemini-3.5-flash-lite': {
        name: 'Gemini 3.5 Flash-Lite',
        price: [0.3, 2.5],
        thinksLess: true,
        standsIn: 'not in 3D',
        note: 'best with a free key: about 500 requests a day',
      },
      'gemini-3.1-pro-preview': {
        name: 'Gemini 3.1 Pro',
        price: [2, 12],
        thinksLess: true,
        note: 'needs billing turned on in AI Studio',
      },
    },
    others: (model) => ({ thinksLess: /^gemini-[3-9]/.test(model) }),
    web: 'google',
    search: 0,
    t3d: true,
    pdf: false,
    img: 560,
    draws: {
      by: 'google',
      model: 'gemini-3.1-flash-image',
      price: { square: 0.045, portrait: 0.045, landscape: 0.045 },
      note: "Google only makes pictures when billing is turned on in AI Studio (there's no free tier for pictures).",
    },
    free: true,
    keyUrl: 'https://aistudio.google.com/apikey',
    keyPage: 'Open Google AI Studio',
    steps: [
      'Click **Open Google AI Studio** below and sign in with any Google account.',
      'Click **Create API key**. If Google asks, pick **Create API key in new project**.',
      "Click **Copy** next to your new key and paste it in the box below. It's checked right away.",
    ],
    help:
      'Get a free key at aistudio.google.com → Get API key. A free key has daily limits (late 2026): about 500 ' +
      'requests a day on Gemini 3.5 Flash-Lite, the best pick for everyday tasks, and about 20 a day on the bigger ' +
      'Flash models, which the 3D designer needs. Pelmora switches models by itself when one is slow or used up. ' +
      "Billing in AI Studio lifts the limits and unlocks Gemini Pro (paying for the Gemini app doesn't). Google may " +
      'use free-tier requests to improve its products.',
  },
  grok: {
    label: 'Grok',
    co: 'xAI',
    colors: ['#dedfe6', '#33374a'],
    api: 'https://api.x.ai/v1',
    speaks: 'chat',
    cap: 'max_tokens',
    models: {
      'grok-4.3': { name: 'Grok 4.3', price: [1.25, 2.5] },
      'grok-4.7': { name: 'Grok 4.7', price: [2, 6] },
    },
    web: 'responses',
    search: 0.005,
    t3d: true,
    pdf: false,
    img: 800,
    draws: null,
    free: false,
    keyUrl: 'https://console.x.ai',
    keyPage: 'Open xAI Console',
    steps: [
      'Click **Open xAI Console** below and sign in.',
      'Under **Billing**, add a few dollars of credit.',
      'Go to **API Keys**, create a key, then copy it and paste it below.',
    ],
    help: 'Create a key at console.x.ai → API Keys.',
  },
  deepseek: {
    label: 'DeepSeek',
    co: 'DeepSeek',
    colors: ['#e3dff7', '#47389a'],
    api: 'https://api.deepseek.com',
    speaks: 'chat',
    cap: 'max_tokens',
    models: {
      // DeepSeek's prices at peak hours.
      'deepseek-flash': { name: 'DeepSeek Flash', price: [0.3, 1.2] },
      'deepseek-v4-pro': { name: 'DeepSeek V4 Pro', price: [1.32, 3.96] },
    },
    web: null,
    search: 0,
    t3d: false,
    pdf: false,
    img: null,
    draws: null,
    free: false,
    keyUrl: 'https://platform.deepseek.com/api_keys',
    keyPage: 'Open DeepSeek Platform',
    steps: [
      'Click **Open DeepSeek Platform** below and sign in.',
      'Under **Top up**, add a few dollars of credit. DeepSeek is the cheapest option but handles text only (no pictures, PDFs or 3D).',
      'Go to **API keys**, create a key, then copy it and paste it below.',
    ],
    help:
      'Create a key at platform.deepseek.com → API keys. The cheapest option. Text only: no PDFs, images, web ' +
      'search or 3D.',
  },
} as const satisfies Record<string, Provider>;

export type ProviderId = keyof typeof TABLE;

export const PROV: Readonly<Record<ProviderId, Provider>> = TABLE;
export const PROVIDERS = Object.keys(PROV) as ProviderId[];

/** Every key the vault may hold, in the order Settings shows them. */
export const KEY_NAMES = [...PROVIDERS, 'tripo', 'meshy', 'perplexity'] as const;
export type KeyName = (typeof KEY_NAMES)[number];

export function isProvider(id: unknown): id is ProviderId {
  return (PROVIDERS as readonly unknown[]).includes(id);
}

export function whoCan(can: (provider: Provider) => unknown): ProviderId[] {
  return PROVIDERS.filter((id) => can(PROV[id]));
}

export const PAID = whoCan(({ free }) => !free);

/** Lists providers for a sentence: "Claude, ChatGPT or Gemini". */
export function namesOf(ids: readonly ProviderId[], last: 'or' | 'and' = 'or'): string {
  const names = ids.map((id) => PROV[id].label);
  return listed(names, last);
}

export const WITH_EYES = namesOf(whoCan(({ img }) => img));
export const BUILDS_3D = namesOf(whoCan(({ t3d }) => t3d));
export const SEARCHES = namesOf(whoCan(({ web }) => web));
export const DRAWS = namesOf(whoCan(({ draws }) => draws));
/** Owners may know the ChatGPT key by its company. */
export const DRAW_KEYS = DRAWS.replace('ChatGPT', 'ChatGPT (OpenAI)');
