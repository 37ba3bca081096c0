/** Whether a photo or video shows an earlier version of the model, because the owner has changed the model since. */
export const isBeforeChange = (
  { version = 1 }: { version?: number },
  shown: { version: number } | undefined,
): boolean => shown !== undefined && shown.version !== version;
