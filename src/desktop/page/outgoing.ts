import type { FromPage } from '../core/messages.js';
import { alone } from '../core/wire.js';

/** Half a picture's time: a model or a large office on its way to the host must not freeze the page. */
const TURN = 8;

interface Waiting {
  channel: string | null;
  pieces: Iterator<string, void>;
}

/**
 * Gives what the page says to the host piece by piece, in the order it was said; only a short call may pass a long
 * one on another channel. `now` sends it at once, and whatever still waits before it.
 */
export function outgoing(
  post: (piece: string) => void,
  inPieces: (message: FromPage) => Iterator<string, void>,
): (message: FromPage, now?: boolean) => void {
  const messages: Waiting[] = [];
  const { port1, port2 } = new MessageChannel();
  let leaving = false;

  const work = (end: number): void => {
    while (messages.length > 0) {
      const piece = messages[0].pieces.next();
      if (piece.done) messages.shift();
      else post(piece.value);
      if (performance.now() > end && messages.length > 0) return port2.postMessage(null);
    }
  };
  port1.onmessage = () => work(performance.now() + TURN);
  // Nothing that comes later runs once the page is left.
  window.addEventListener('beforeunload', () => {
    leaving = true;
    work(Infinity);
    setTimeout(() => (leaving = false));
  });

  /** Sends a short call between the pieces of the long ones; else gives it back. */
  function pass(pieces: Iterator<string, void>): Iterator<string, void> | null {
    const first = pieces.next().value!;
    const whole = alone(first);
    if (whole !== undefined) {
      post(whole);
      return null;
    }
    return (function* () {
      yield first;
      for (let piece = pieces.next(); !piece.done; piece = pieces.next()) yield piece.value;
    })();
  }

  return (message, now = leaving) => {
    const idle = messages.length === 0;
    const channel = message[0] === 'invoke' ? message[2] : null;
    const free = channel !== null && messages.every((one) => one.channel !== channel);
    let pieces: Iterator<string, void> | null = inPieces(message);
    if (!idle && !now && free) pieces = pass(pieces);
    if (!pieces) return;
    messages.push({ channel, pieces });
    if (now) work(Infinity);
    else if (idle) work(performance.now() + TURN);
  };
}
