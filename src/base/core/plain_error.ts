/** A failure whose message is written for the owner. Anything else is a fault of ours. */
export class PlainError extends Error {
  readonly plain = true;
}
