/**
 * An error whose message can be shown to the owner. For any other error, which is a bug, the owner sees a general
 * message and the log gets the error.
 */
export class PlainError extends Error {
  readonly plain = true;
}
