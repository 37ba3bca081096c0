/** An answer's body; null when it is longer than `most` bytes. Packed, a short answer may hold any number of them. */
export async function readBody(answer: Response, most: number): Promise<Buffer | null> {
  const parts: Uint8Array[] = [];
  let size = 0;
  // Leaving the loop closes the connection.
  for await (const part of answer.body ?? []) {
    size += part.length;
    if (size > most) return null;
    parts.push(part);
  }
  return Buffer.concat(parts);
}

/** Rejects when it is too long or no JSON. */
export async function readJsonBody(answer: Response, most: number): Promise<unknown> {
  const body = await readBody(answer, most);
  if (!body) throw new Error(`${answer.url} answered more than ${most} bytes`);
  return JSON.parse(body.toString()) as unknown;
}
