import { IN_PIECES, PIECE } from '../core/messages.js';

const AT_ONCE = 4;
const plainFetch = window.fetch.bind(window);

async function pieceOf(address: string, from: number, signal?: AbortSignal | null): Promise<Blob> {
  const range = `bytes=${from}-${from + PIECE - 1}`;
  const answer = await plainFetch(address, { headers: { range }, signal });
  if (!answer.ok) throw new Error(`Status ${answer.status}`);
  return answer.blob();
}

/** Makes fetch() return a complete file even if it is too large for one reply of the host. */
export function largeFiles(): void {
  window.fetch = async (input, init) => {
    const response = await plainFetch(input, init);
    const length = Number(response.headers.get(IN_PIECES));
    if (!length) return response;
    const pieces: Blob[] = [];
    let asked = 0;
    const work = async (): Promise<void> => {
      while (asked < length) {
        const from = asked;
        asked += PIECE;
        pieces[from / PIECE] = await pieceOf(response.url, from, init?.signal);
      }
    };
    await Promise.all(Array.from({ length: AT_ONCE }, work));
    const { status, statusText } = response;
    const headers = new Headers(response.headers);
    headers.delete(IN_PIECES);
    headers.set('content-length', String(length));
    // A stream of the pieces doesn't work: Chromium may lose a piece while the stream is being read, and the reader
    // would wait forever.
    return Object.defineProperty(new Response(new Blob(pieces), { status, statusText, headers }), 'url', {
      value: response.url,
    });
  };
}
