const WINDOWS = 'SOFTWARE\\Microsoft\\Windows\\CurrentVersion';
export const APP_PATHS = ['HKLM', 'HKCU'].map((hive) => `${hive}\\${WINDOWS}\\App Paths`);
export const REG_ROOTS = [
  `HKLM\\${WINDOWS}\\Uninstall`,
  'HKLM\\SOFTWARE\\WOW6432Node\\Microsoft\\Windows\\CurrentVersion\\Uninstall',
  `HKCU\\${WINDOWS}\\Uninstall`,
];

export interface RegEntry {
  key: string;
  /** The name of the key's default value is an empty string. */
  values: Map<string, string>;
}

/** Parses the output of "reg query <key> /s". */
export function parseReg(printed: string): RegEntry[] {
  const entries: RegEntry[] = [];
  for (const line of printed.split(/\r?\n/)) {
    if (/^HKEY_/i.test(line)) {
      entries.push({ key: line.trim(), values: new Map() });
      continue;
    }
    const [, name, data] = /^\s+(\S.*?)\s+REG_(?:EXPAND_)?SZ(?:\s+(.*))?$/.exec(line) ?? [];
    const values = entries.at(-1)?.values;
    if (!values || name === undefined) continue;
    // The default value is printed as "(Default)", in the system's language.
    const key = /^\(.*\)$/.test(name.trim()) ? '' : name.trim();
    if (key || !values.has('')) values.set(key, (data ?? '').trim());
  }
  return entries;
}

/** Removes the quotes and the icon number from a registry path: `"C:\x.exe",-1` gives `C:\x.exe`. */
export function unquote(value = ''): string {
  return value
    .trim()
    .replace(/,\s*-?\d+$/, '')
    .replace(/^"(.*)"$/, '$1')
    .trim();
}
