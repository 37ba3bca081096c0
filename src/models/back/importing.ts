/** The shell asks for this folder, but has to start without loading the importer. So this file doesn't import that. */
const running = { folder: (): string | null => null };

/** Returns the folder that a running import writes to, or null. */
export const importFolder = (): string | null => running.folder();

export function setImportFolder(folder: () => string | null): void {
  running.folder = folder;
}
