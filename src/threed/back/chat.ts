import type { ProviderId } from '../../ai/core/providers.js';
import type { Fields } from '../../base/core/result.js';
import type { BuildUsage } from '../core/channels.js';
import type { Tool } from './tools.js';

export interface ToolCall {
  id: string;
  name: string;
  /** Null: the AI wrote something that can't be read. */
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
  /** The service lost the reply, such as a tool call that it couldn't read itself. */
  lost?: boolean;
}

/** The conversation of one build; every provider has the same five steps. */
export interface Chat {
  start(text: string, pictures: Picture[]): void;
  /** Sends all of it and adds what it cost to `usage`. */
  turn(usage: BuildUsage, signal: AbortSignal): Promise<Turn>;
  /** Answers the last turn's calls. */
  results(results: ToolResult[], note?: string): void;
  say(text: string): void;
  /** Leaves out old pictures, which would be paid for again at every turn. */
  prune(): void;
}

export interface ChatOptions {
  provider: ProviderId;
  key: string;
  model: string;
  system: string;
  tools: Tool[];
  /** Told when the service has ended the model, and which one builds instead. */
  onModel?: (used: string) => void;
}

export const MOST_TOKENS = 16_000;
export const TURN_MS = 600_000;
export const KEEP_IMAGES = 3;
export const PRUNED = { type: 'text', text: '[older preview image removed]' };
