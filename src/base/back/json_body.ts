/**
 * JSON for a service or the 3D engine, without half emoji (lone surrogates), which a shortened text may end in. A
 * service would refuse the whole request because of one, and the engine couldn't write it to a file.
 */
export const jsonBody = (body: object): string =>
  JSON.stringify(body, (_, value: unknown) =>
    typeof value === 'string' ? value.replace(/\p{Surrogate}/gu, '') : value,
  );
