import { IN_PIECES, PIECE } from '../core/messages.js';

const AT_ONCE = 4;
const plainFetch = window.fetch.bind(window);

async function bytesOf(address: string, init?: RequestInit): Promise<Uint8Array<ArrayBuffer>> {
  const answer = await plainFetch(address, init);
  if (!answer.ok) throw new Error(`Status ${answer.status}`);
  return new Uint8Array(await answer.arrayBuffer());
}

/** Files that are too large for one answer of the host come as one all the same. */
export function largeFiles(): void {
  window.fetch = async (input, init) => {
    const answer = await plainFetch(input, init);
    const length = Number(answer.headers.get(IN_PIECES));
    if (!length) return answer;
    let asked = 0;
    const ahead: Promise<Uint8Array>[] = [];
    const next = (): void => {
      if (asked >= length) return;
      const range = `bytes=${asked}-${asked + PIECE - 1}`;
      asked += PIECE;
      const piece = bytesOf(answer.url, { headers: { range }, signal: init?.signal });
      // It is awaited later; until then a failure is nobody's.
      piece.catch(() => {});
      ahead.push(piece);
    };
    for (let i = 0; i < AT_ONCE; i++) next();
    const body = new ReadableStream<Uint8Array>({
      async pull(stream) {
        const piece = ahead.shift();
        if (!piece) return stream.close();
        next();
        stream.enqueue(await piece);
      },
    });
    const { status, statusText } = answer;
    const headers = new Headers(answer.headers);
    headers.delete(IN_PIECES);
    headers.set('content-length', String(length));
    return Object.defineProperty(new Response(body, { status, statusText, headers }), 'url', {
      value: answer.url,
    });
  };
}
