/**
 * Whether a photo or film shows the model as it was before its owner changed it. Those of earlier Pelmoras don't tell.
 */
export const isBeforeChange = (
  { version = 1 }: { version?: number },
  shown: { version?: number } | undefined,
): boolean => shown?.version !== undefined && shown.version !== version;
