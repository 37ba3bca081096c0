/** Whether a photo or film shows the model as it was before its owner changed it. */
export const isBeforeChange = (
  { version = 1 }: { version?: number },
  shown: { version: number } | undefined,
): boolean => shown !== undefined && shown.version !== version;
