/**
 * JSON for a service or the 3D engine, without the half emoji that a cut text ends in: the service would refuse the whole
 * request, and the engine can't write it into any file.
 */
export const jsonBody = (body: object): string =>
  JSON.stringify(body, (_, value: unknown) =>
    typeof value === 'string' ? value.replace(/\p{Surrogate}/gu, '') : value,
  );
