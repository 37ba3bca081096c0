/*
 * Asks the back end once, on import, which photo tools are available, and keeps the answer for the
 * functions below. Until it arrives, a tool counts as available.
 */
import { calls } from '../../base/page/bridge.js';
import type { PhotoCalls } from '../core/channels.js';

export const photo = calls<PhotoCalls>('photo');

/** Which photo tools this version has a model for. Undefined until the back end has answered, or if it can't. */
let tools: { cutout: boolean; enlarge: boolean } | undefined;

/**
 * Never rejects, so waiting for it is enough; a failed call leaves `tools` undefined.
 */
export const loaded: Promise<void> = photo.avail().then(
  (answer) => {
    if (answer.ok) tools = answer;
  },
  () => {},
);

export const canEnlarge = (): boolean => tools?.enlarge ?? true;

const SOON_MSG: Record<string, { tool: 'cutout' | 'enlarge'; message: string }> = {
  photo_enlarge: {
    tool: 'enlarge',
    message:
      "Coming soon: the photo enlarger arrives in a free update. There's nothing to download or pay for yet.",
  },
  photo_studio: {
    tool: 'cutout',
    message: 'Coming soon: the product photo studio arrives in a free update.',
  },
};

/**
 * Needs an explicit false: an unknown maker or a missing answer gives false here.
 */
export function soon(maker: string): boolean {
  const tool = SOON_MSG[maker]?.tool;
  return tool !== undefined && tools?.[tool] === false;
}

export const soonSentence = (maker: string): string => (SOON_MSG[maker] ?? SOON_MSG.photo_studio!).message;
