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

/** Answers ai:call, ai:stop, img:* and biz:from-site through ctx.handle. */
export function registerAi(ctx: AiContext): void {
  setPackaged(ctx.app.packaged);
  providers.models.keepIn(ctx);
  answerCalls(ctx, providers);
  answerImages(ctx, providers);
  answerFromSite(ctx, providers);
}

/** Ends every AI request and picture job: the page that asked for them is gone. */
export function stopAiWork(): void {
  aiJobs.stopAll();
  imgJobs.stopAll();
}

/** One AI request on the owner's key. Fails with the owner's sentence as its message. */
export const call = providers.call.bind(providers);

/** One POST to a provider, with the waits and the wording of every AI request. */
export const post = providers.post;

/** Sends what a feature builds itself, with the next listed model when the service has ended the one asked for. */
export const useModel = providers.models.use.bind(providers.models);

/** Fails like call(); whyOf() gives the failure's word. */
export const testKey = providers.testKey.bind(providers);

/** Which Gemini model answers now, and the requests of features that build their own body. */
export const gemini = providers.gemini;
