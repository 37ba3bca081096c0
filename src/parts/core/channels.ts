import { call } from '../../base/core/channels.js';
import type { Result } from '../../base/core/result.js';
import type { ModelResult } from '../../models/core/model.js';

export type NewModel = ModelResult & { name: string };

/** Makes new models without an AI agent: an empty one, or one with a shape to start with. */
export const STARTERS = {
  newModel: call<(starterId: string, label?: string) => Result<NewModel>>('parts:new-model'),
  newEmpty: call<(label?: string) => Result<NewModel>>('parts:new-empty', (label) =>
    typeof label === 'string' ? [label.slice(0, 60)] : [],
  ),
  /** Starts the engine in advance, because the owner is looking for something to make. */
  warmUp: call<() => void>('parts:warm-up'),
  stop: call<() => Result<{ running: boolean }>>('parts:stop'),
};

/** Counts how often Library designs are placed, without any data about the owner. */
export interface DesignsCalls {
  get(): Result<{ share: boolean }>;
  set(to: { share: boolean }): Result<{ share: boolean }>;
  placed(id: string): Result<{ counted: boolean }>;
}
