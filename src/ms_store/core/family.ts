/**
 * Windows identifies an installed package by its family: its name and 13 characters for its publisher. Example:
 * "Pelmora_8wekyb3d8bbwe".
 */
const NAME = '[A-Za-z0-9.-]{3,50}';
const FAMILY = new RegExp(`^${NAME}_[0-9a-hjkmnp-tv-z]{13}$`);
const FOLDER = new RegExp(
  `^(${NAME})_\\d+(?:\\.\\d+){3}_(?:x86|x64|arm|arm64|neutral)_[A-Za-z0-9.-]*_([a-z0-9]{13})$`,
  'i',
);

export function validFamily(family: unknown): family is string {
  return typeof family === 'string' && family.length <= 64 && FAMILY.test(family);
}

/**
 * Returns the package family, read from the path where Windows installs packages:
 * "…\WindowsApps\Name_1.2.3.0_x64__publisher\app\Pelmora.exe".
 */
export function familyFromExe(path: string): string | null {
  const [folder, app] = path.split(/[\\/]+/).slice(-3);
  const parts = app?.toLowerCase() === 'app' ? FOLDER.exec(folder!) : null;
  return parts && `${parts[1]}_${parts[2]!.toLowerCase()}`;
}
