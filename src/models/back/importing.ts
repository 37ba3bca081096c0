/** Known to the shell, which must also start without the importer itself. */
const now = { folder: (): string | null => null };

/** The folder that an import is filling right now. */
export const importFolder = (): string | null => now.folder();

export function tellFolder(folder: () => string | null): void {
  now.folder = folder;
}
