import type { FromPage } from '../core/messages.js';
import { alone } from '../core/wire.js';

/**
 * Milliseconds of work without a pause, which is half of a frame. Sending a model or a large office to the host must
 * not freeze the page.
 */
const TURN = 8;

interface Waiting {
  channel: string | null;
  pieces: Iterator<string, void>;
}

/**
 * Returns a function that sends messages to the host, in pieces and in order. Only a short call may pass a long one,
 * and only on another channel. With `now`, the message is sent at once, after everything that is still waiting.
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
  // Once the page has been left, nothing runs anymore, so everything is sent now.
  window.addEventListener('beforeunload', () => {
    leaving = true;
    work(Infinity);
    setTimeout(() => (leaving = false));
  });

  /** Sends a short call between the pieces of long ones and returns null. For a long call, returns its pieces. */
  function sendBetween(pieces: Iterator<string, void>): Iterator<string, void> | null {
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
    const canPass = channel !== null && messages.every((waiting) => waiting.channel !== channel);
    let pieces: Iterator<string, void> | null = inPieces(message);
    if (!idle && !now && canPass) pieces = sendBetween(pieces);
    if (!pieces) return;
    messages.push({ channel, pieces });
    if (now) work(Infinity);
    else if (idle) work(performance.now() + TURN);
  };
}
