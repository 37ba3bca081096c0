/**
 * Reads a response's body, or returns null if it is longer than `most` bytes. The limit counts unpacked bytes, because
 * a short compressed response may unpack to any size.
 */
export async function readBody(response: Response, most: number): Promise<Buffer | null> {
  const parts: Uint8Array[] = [];
  let size = 0;
  // Leaving the loop closes the connection.
  for await (const part of response.body ?? []) {
    size += part.length;
    if (size > most) return null;
    parts.push(part);
  }
  return Buffer.concat(parts);
}

/** Throws if the body is too long or isn't JSON. */
export async function readJsonBody(response: Response, most: number): Promise<unknown> {
  const body = await readBody(response, most);
  if (!body) throw new Error(`${response.url} answered more than ${most} bytes`);
  return JSON.parse(body.toString()) as unknown;
}
