import { setPackaged } from './addresses.js';
import { Providers } from './ask.js';
import { aiJobs, answerCalls } from './calls.js';
import type { AiContext } from './context.js';
import { answerFromSite } from './site/from_site.js';
import { answerImages, imgJobs } from './pictures/images.js';
import { OUTSIDE } from './outside.js';

export type { AiContext } from './context.js';
export type { KeyedRequest } from './request.js';
export { base, bearer, isPackaged, keyed } from './addresses.js';
export { contentOf, readable } from './attachments.js';
export { chatEnding, tokens as chatTokens } from './chat.js';
export { forAi } from './pictures/picture_copy.js';
export { onAiStop } from './calls.js';
export { endingOf, type Ending } from './ending.js';
export { AiError, ApiError, declined, kindOf, webPageFor, whyOf } from './errors.js';
export { geminiEnding } from './gemini/blocked.js';
export { isLost, isWebPage, json } from './answer.js';
export { withoutBlanks } from './messages.js';
export { send, TooLong, Unanswered, type HttpAnswer } from './http.js';

const providers = new Providers(OUTSIDE);

/** Registers the handlers for ai:call, ai:stop, img:* and biz:from-site. */
export function registerAi(ctx: AiContext): void {
  setPackaged(ctx.app.packaged);
  providers.models.keepIn(ctx);
  answerCalls(ctx, providers);
  answerImages(ctx, providers);
  answerFromSite(ctx, providers);
}

/**
 * Stops every AI request and picture job. Called when the page that started them was closed or reloaded, or has
 * crashed.
 */
export function stopAiWork(): void {
  aiJobs.stopAll();
  imgJobs.stopAll();
}

/** Sends one AI request with the owner's key. Throws an AiError whose message can be shown to the owner. */
export const call = providers.call.bind(providers);

/** Sends one POST to a provider, with the retries and error messages of all AI requests. */
export const post = providers.post;

/**
 * For features that build their own requests: runs one with the requested model, or with the provider's next listed
 * model if the provider has discontinued that one.
 */
export const useModel = providers.models.use.bind(providers.models);

/** Throws like call(). whyOf() turns the error into a FailureWord. */
export const testKey = providers.testKey.bind(providers);

/** Finds the Gemini model that answers now, and sends the 3D designer's requests. */
export const gemini = providers.gemini;
