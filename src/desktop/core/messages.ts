/** The messages between the page (chromium_port.ts) and the Chromium host. */

/** The origin of the window's own page. No server listens there, because the host answers the requests itself. */
export const PAGE_ORIGIN = 'https://pelmora.test';
/**
 * Addresses that the host answers itself, on every origin. /__host/<id> returns the result of a synchronous call.
 * /__host/ahead is an empty script that delays the page's own scripts until the data that they ask for first has
 * arrived.
 */
export const HOST_PATH = '/__host/';
export const AHEAD = 'ahead';
export const PIECE = 4 << 20;
/**
 * This header gives the length of a file that has to be fetched in pieces, because Chromium accepts no body of more
 * than 78 MB.
 */
export const IN_PIECES = 'x-pieces';
export const BINDING = '__pelmora_host';
/** The page global that receives the host's messages, and the files with long ones. */
export const INBOX = '__pelmora_inbox';
export type FromPage =
  | ['invoke' | 'sync', id: number, channel: string, args: unknown[]]
  | ['send', channel: string, args: unknown[]]
  /** The page is about to be left and wants to stay. */
  | ['refuse']
  | ['focus', focused: boolean]
  | ['open', url: string]
  | ['camera', id: number, video: boolean, audio: boolean];

/**
 * Announces a long message, which follows as a file. The file has the message's text and its byte arrays, with these
 * lengths. `call` is the id of the call that the message answers, if any.
 */
export type Announced = ['file', id: number, lengths: number[], call?: number];

/** The result of a synchronous call, except for one member: the content of the JSON file that is sent along. */
export type Expected = ['ahead', channel: string, answer: Record<string, unknown>, member: string];

export type ToPage =
  | ['answer', id: number, value: unknown]
  | ['error', id: number, message: string]
  | ['event', channel: string, data: unknown];
