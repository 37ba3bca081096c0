/** What the page's port and the Chromium host say to each other. */

/** Where the window's own page lives; nothing listens there. */
export const PAGE_ORIGIN = 'https://pelmora.test';
/**
 * Addresses that the host answers itself, on every origin: /__host/<id> is the answer of a synchronous call,
 * /__host/ahead an empty script that holds the page's own scripts until they have what they ask for first.
 */
export const HOST_PATH = '/__host/';
export const AHEAD = 'ahead';
export const PIECE = 4 << 20;
/** Says how long a served file is that comes in pieces: Chromium takes no body of more than 78 MB. */
export const IN_PIECES = 'x-pieces';
export const BINDING = '__pelmora_host';
/** The page global that takes the host's messages, and the files that bring long ones. */
export const INBOX = '__pelmora_inbox';
export type FromPage =
  | ['invoke' | 'sync', id: number, channel: string, args: unknown[]]
  | ['send', channel: string, args: unknown[]]
  /** The page is about to be left and wants to stay. */
  | ['refuse']
  | ['focus', focused: boolean]
  | ['open', url: string]
  | ['camera', id: number, video: boolean, audio: boolean];

/** A long message comes as a file: its text and its byte arrays, of these lengths. `call` is the answered one. */
export type Announced = ['file', id: number, lengths: number[], call?: number];

/** What a synchronous call will answer, but for one member: the content of the JSON file that comes along. */
export type Expected = ['ahead', channel: string, answer: Record<string, unknown>, member: string];

export type ToPage =
  | ['answer', id: number, value: unknown]
  | ['error', id: number, message: string]
  | ['event', channel: string, data: unknown];
