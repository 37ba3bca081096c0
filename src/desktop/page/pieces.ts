import { IN_PIECES, PIECE } from '../core/messages.js';

const AT_ONCE = 4;
const plainFetch = window.fetch.bind(window);

async function pieceOf(address: string, from: number, signal?: AbortSignal | null): Promise<Blob> {
  const range = `bytes=${from}-${from + PIECE - 1}`;
  const answer = await plainFetch(address, { headers: { range }, signal });
  if (!answer.ok) throw new Error(`Status ${answer.status}`);
  return answer.blob();
}

/** Files that are too large for one answer of the host come as one all the same. */
export function largeFiles(): void {
  window.fetch = async (input, init) => {
    const answer = await plainFetch(input, init);
    const length = Number(answer.headers.get(IN_PIECES));
    if (!length) return answer;
    const pieces: Blob[] = [];
    let asked = 0;
    const work = async (): Promise<void> => {
      while (asked < length) {
        const from = asked;
        asked += PIECE;
        pieces[from / PIECE] = await pieceOf(answer.url, from, init?.signal);
      }
    };
    await Promise.all(Array.from({ length: AT_ONCE }, work));
    const { status, statusText } = answer;
    const headers = new Headers(answer.headers);
    headers.delete(IN_PIECES);
    headers.set('content-length', String(length));
    // A stream of the pieces would do too, but Chromium forgets one while it is read, and the reader waits for ever.
    return Object.defineProperty(new Response(new Blob(pieces), { status, statusText, headers }), 'url', {
      value: answer.url,
    });
  };
}
