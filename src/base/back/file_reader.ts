import { fstatSync, readSync } from 'node:fs';

/** An open file. Checks read only the parts that they need. */
export interface FileReader {
  readonly size: number;
  /** Returns fewer bytes if the file ends sooner. */
  at(position: number, length: number): Buffer;
  /** The whole file in pieces. They share one buffer, so each piece is overwritten by the next. */
  pieces(): Generator<Buffer>;
}

const PIECE = 4 * 1024 * 1024;

export function fileReader(fd: number): FileReader {
  const { size } = fstatSync(fd);
  const fill = (into: Buffer, position: number) => {
    let read = 0;
    while (read < into.length) {
      const n = readSync(fd, into, read, into.length - read, position + read);
      if (!n) break;
      read += n;
    }
    return into.subarray(0, read);
  };
  return {
    size,
    at: (position, length) => fill(Buffer.alloc(Math.max(0, Math.min(length, size - position))), position),
    *pieces() {
      const buffer = Buffer.allocUnsafe(Math.min(PIECE, size));
      for (let at = 0; at < size; at += PIECE) yield fill(buffer.subarray(0, Math.min(PIECE, size - at)), at);
    },
  };
}
