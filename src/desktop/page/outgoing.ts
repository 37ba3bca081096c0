import type { FromPage } from '../core/messages.js';

/** Half a picture's time: a model or a large office on its way to the host must not freeze the page. */
const TURN = 8;

/**
 * Gives what the page says to the host piece by piece, in the order it was said. `now` sends it at once, and
 * whatever still waits before it.
 */
export function outgoing(
  post: (piece: string) => void,
  inPieces: (message: FromPage) => Iterator<string, void>,
): (message: FromPage, now?: boolean) => void {
  const messages: Iterator<string, void>[] = [];
  const { port1, port2 } = new MessageChannel();
  let leaving = false;

  const work = (end: number): void => {
    while (messages.length > 0) {
      const piece = messages[0].next();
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

  return (message, now = leaving) => {
    const idle = messages.length === 0;
    messages.push(inPieces(message));
    if (now) work(Infinity);
    else if (idle) work(performance.now() + TURN);
  };
}
