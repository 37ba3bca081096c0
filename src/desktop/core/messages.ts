/** What the page's port and the Chromium host say to each other. */

/** Where the window's own page lives; nothing listens there. */
export const PAGE_ORIGIN = 'https://pelmora.test';
/** Addresses that the host answers itself: /__host/<id> is the answer of a call. */
export const HOST_PATH = '/__host/';
export const BINDING = '__pelmora_host';
/** The page global that takes the host's messages. */
export const INBOX = '__pelmora_inbox';
export type FromPage =
  | ['invoke' | 'sync', id: number, channel: string, args: unknown[]]
  | ['send', channel: string, args: unknown[]]
  /** The page is about to be left and wants to stay. */
  | ['refuse']
  | ['focus', focused: boolean]
  | ['open', url: string]
  | ['camera', id: number, video: boolean, audio: boolean];

export type ToPage =
  | ['answer', id: number, value: unknown]
  /** The answer is long: fetch it. */
  | ['fetch', id: number]
  | ['error', id: number, message: string]
  | ['event', channel: string, data: unknown];
