const WINDOWS = 'SOFTWARE\\Microsoft\\Windows\\CurrentVersion';
export const APP_PATHS = ['HKLM', 'HKCU'].map((hive) => `${hive}\\${WINDOWS}\\App Paths`);
export const REG_ROOTS = [
  `HKLM\\${WINDOWS}\\Uninstall`,
  'HKLM\\SOFTWARE\\WOW6432Node\\Microsoft\\Windows\\CurrentVersion\\Uninstall',
  `HKCU\\${WINDOWS}\\Uninstall`,
];

export interface RegEntry {
  key: string;
  /** The key's default value stands under the empty name. */
  values: Map<string, string>;
}

/** Reads what "reg query <key> /s" prints. */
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
    // In parentheses: the word for "default" in the system's language.
    const key = /^\(.*\)$/.test(name.trim()) ? '' : name.trim();
    if (key || !values.has('')) values.set(key, (data ?? '').trim());
  }
  return entries;
}

/** A path as the registry has it, without its quotes and its icon number. */
export function unquote(value = ''): string {
  return value
    .trim()
    .replace(/,\s*-?\d+$/, '')
    .replace(/^"(.*)"$/, '$1')
    .trim();
}
