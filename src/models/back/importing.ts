/** Tells the shell where an import writes. This is a separate file, so that the shell can start without the importer. */
const running = { folder: (): string | null => null };

/** Returns the folder that a running import writes to, or null. */
export const importFolder = (): string | null => running.folder();

export function setImportFolder(folder: () => string | null): void {
  running.folder = folder;
}
