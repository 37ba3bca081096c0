export const PLAT: string = process.platform;

export function isMac(platform = PLAT): boolean {
  return platform === 'darwin';
}

interface Words {
  os: string;
  /** The subject of a sentence such as "Windows didn't let Pelmora save". */
  system: string;
  computer: string;
  fileManager: string;
  tray: string;
  vaultMissing: string;
  printerVault: string;
  /** The message if macOS has refused access to a file. On other systems, the callers have messages of their own. */
  blocked?(what: string): string;
}

const WINDOWS: Words = {
  os: 'Windows',
  system: 'Windows',
  computer: 'PC',
  fileManager: 'File Explorer',
  tray: 'system tray',
  vaultMissing: 'Windows encryption is not available on this account.',
  printerVault:
    "This PC can't keep the code safe right now (Windows encryption isn't available on this account).",
};

const LINUX: Words = {
  ...WINDOWS,
  os: 'Linux',
  system: 'The system',
  fileManager: 'your file manager',
  vaultMissing: "The system's safe place for keys isn't available.",
  printerVault:
    "This PC can't keep the code safe right now (the system's safe place for keys isn't available).",
};

const MAC: Words = {
  os: 'macOS',
  system: 'macOS',
  computer: 'Mac',
  fileManager: 'Finder',
  tray: 'menu bar',
  vaultMissing:
    "Your Mac's Keychain isn't available right now, so Pelmora can't keep your keys safe. Restart your Mac, then try again.",
  printerVault:
    "This Mac can't keep the code safe right now (your Mac's Keychain isn't available). Restart your Mac, then try again.",
  blocked: (what) =>
    `macOS didn't let Pelmora ${what}. Open System Settings › Privacy & Security › Files & Folders, allow Pelmora, then try again.`,
};

/** The words in messages to the owner that differ between operating systems. */
export function words(platform = PLAT): Words {
  if (isMac(platform)) return MAC;
  return platform === 'linux' ? LINUX : WINDOWS;
}

/** A folder under Documents, written as the file manager shows it. */
export function userPath(parts: string | readonly string[], platform = PLAT): string {
  return ['Documents', ...(typeof parts === 'string' ? [parts] : parts)]
    .filter((part) => part !== '')
    .join({ darwin: ' › ', linux: '/' }[platform] ?? '\\');
}

export function userAgent(platform = PLAT): string {
  const system = isMac(platform) ? 'Macintosh; Intel Mac OS X 10_15_7' : 'Windows NT 10.0; Win64; x64';
  return `Mozilla/5.0 (${system}) Pelmora`;
}
