/** What the zoom keys type on a Mac while Option is pressed. */
const WITH_OPTION: Partial<Record<string, string>> = { '–': '-', '≠': '=', '±': '+' };

/**
 * The pressed key as it is on an English keyboard. On a Mac, Option+A types "å", and a Greek keyboard has no Z for
 * Undo. Windows may report AltGr as Ctrl+Alt. AltGr types letters, so the typed letter is kept then.
 */
export function keyOf({ key, code, ctrlKey, altKey }: KeyboardEvent): string {
  const isPlain = (key.length > 1 && key !== 'Dead') || /^[ -~]$/.test(key) || (ctrlKey && altKey);
  const meant = isPlain ? null : (WITH_OPTION[key] ?? /^(?:Key|Digit)(.)$/.exec(code)?.[1]);
  return (meant ?? key).toLowerCase();
}
