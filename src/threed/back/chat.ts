import type { ProviderId } from '../../ai/core/providers.js';
import type { Fields } from '../../base/core/result.js';
import type { BuildUsage } from '../core/channels.js';
import type { Tool } from './tools.js';

export interface ToolCall {
  id: string;
  name: string;
  /** Null if the AI's arguments can't be parsed. */
  input: Fields | null;
}

export interface ToolResult {
  id: string;
  text: string;
  error?: boolean;
  /** A PNG in base64. */
  image?: string;
}

export interface Picture {
  mime: string;
  data: string;
}

export interface Turn {
  text: string;
  calls: ToolCall[];
  /** The reply reached the length limit. */
  cut: boolean;
  /** The service broke off the reply before any tool call, for example because it couldn't parse the AI's call. */
  lost?: boolean;
}

/** The conversation with the AI during a build. There is one class for each format of messages that AI services use. */
export interface Chat {
  start(text: string, pictures: Picture[]): void;
  /** Sends the whole conversation and returns the AI's reply. Adds the tokens to `usage`. */
  turn(usage: BuildUsage, signal: AbortSignal): Promise<Turn>;
  /** Adds the results of the last turn's tool calls, followed by `note`. */
  results(results: ToolResult[], note?: string): void;
  say(text: string): void;
  /** Removes old pictures, because the whole conversation is paid for again at every turn. */
  prune(): void;
}

export interface ChatOptions {
  provider: ProviderId;
  key: string;
  model: string;
  system: string;
  tools: Tool[];
  /** Called when the service no longer offers the model. `used` is the model that replaces it. */
  onModel?: (used: string) => void;
}

export const MAX_TOKENS = 16_000;
export const TURN_MS = 600_000;
export const KEEP_IMAGES = 3;
export const PRUNED = { type: 'text', text: '[older preview image removed]' };
