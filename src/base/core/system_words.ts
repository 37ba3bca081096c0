type Rule = readonly [found: RegExp, written: string | ((match: string, ...groups: string[]) => string)];

/** Replaces the Windows terms of the page's texts with those of a Mac. The rules are applied in this order. */
export const RULES: readonly Rule[] = [
  [
    /Start Pelmora in the tray when Windows starts/g,
    'Start Pelmora in the menu bar when you log in to your Mac',
  ],
  [/\b([Aa]) Windows notification\b/g, '$1 notification'],
  [/Right-click the tray icon to quit/g, 'Click the Pelmora icon in the menu bar to quit'],
  [/\b(in )?the system tray\b/g, (_, inside) => `${inside ?? ''}the menu bar`],
  [/\bsystem tray\b/g, 'menu bar'],
  [/\bin the tray\b/g, 'in the menu bar'],
  [/\bWindows (?=(?:didn't let|blocked|may be)\b)/g, 'macOS '],
  [/\bthe app and Windows version\b/g, 'the app and macOS version'],
  [/\bFile Explorer\b/g, 'Finder'],
  [
    /\bDocuments\\Pelmora(?:\\(?:Models|Pictures|Print files|Inbox archive|Studio))*/g,
    (path) => path.replaceAll('\\', ' › '),
  ],
  [/\b(This|this|Your|your|The|the|Another|another|A|a) PC\b/g, '$1 Mac'],
  [/\bon-PC\b/g, 'on-Mac'],
  [/\bmy PC\b/g, 'my Mac'],
  [/\bPCs\b/g, 'Macs'],
  [/\bCtrl\b/g, '⌘'],
  [/\bAlt(?=\+|-click| click| and arrows)/g, 'Option'],
];

const LINUX_RULES: readonly Rule[] = [
  [/\bwhen Windows starts\b/g, 'when this PC starts'],
  [/\b([Aa]) Windows notification\b/g, '$1 notification'],
  [/ Check your antivirus, then try again\./g, " Check the folder's permissions, then try again."],
  [/\(Windows (?=(?:didn't let|blocked|may be)\b)/g, '(the system '],
  [/\bWindows (?=(?:didn't let|blocked|may be)\b)/g, 'The system '],
  [/\bthe app and Windows version\b/g, 'the app and system version'],
  [/\bFile Explorer\b/g, 'your file manager'],
  [
    /\bDocuments\\Pelmora(?:\\(?:Models|Pictures|Print files|Inbox archive|Studio))*/g,
    (path) => path.replaceAll('\\', '/'),
  ],
];

const WORTH_A_LOOK = /PC|Ctrl|Alt|Windows|tray|Explorer|Documents\\/;

export const macText = <T>(text: T): T | string => rewritten(text, RULES);
export const linuxText = <T>(text: T): T | string => rewritten(text, LINUX_RULES);

/** All texts are written for Windows. This function rewrites them for another system. */
export function systemText<T>(text: T, platform: string): T | string {
  if (platform === 'darwin') return macText(text);
  return platform === 'linux' ? linuxText(text) : text;
}

/**
 * Returns the operating system. The page and the back end each know it from a global of their own, and hidden pages
 * only from the browser's name.
 */
function thisSystem(): string {
  const { plm, process, navigator } = globalThis as unknown as {
    plm?: { platform: string };
    process?: { platform: string };
    navigator?: { userAgent: string };
  };
  const browser = navigator?.userAgent.includes('Mac OS') ? 'darwin' : 'win32';
  return plm?.platform ?? process?.platform ?? browser;
}

const PLATFORM = thisSystem();

/**
 * The template tag for every text that names a PC, a key, the tray or a folder. Inserted values, such as a buyer's
 * words, stay as they are.
 */
export function sysText(parts: TemplateStringsArray, ...values: unknown[]): string {
  return String.raw({ raw: parts.map((part) => systemText(part, PLATFORM)) }, ...values);
}

function rewritten<T>(text: T, rules: readonly Rule[]): T | string {
  if (typeof text !== 'string' || !WORTH_A_LOOK.test(text)) return text;
  return rules.reduce(
    (words, [found, written]) =>
      typeof written === 'string' ? words.replace(found, written) : words.replace(found, written),
    text as string,
  );
}
