/** What a Mac's Option key makes of the signs that zoom. */
const WITH_OPTION: Partial<Record<string, string>> = { '–': '-', '≠': '=', '±': '+' };

/**
 * Which key was pressed, as on an English keyboard: a Mac's Option key makes "å" of A, and a Greek keyboard has no Z to
 * undo with. Windows may tell AltGr, which writes letters, as Ctrl and Alt.
 */
export function keyOf({ key, code, ctrlKey, altKey }: KeyboardEvent): string {
  const isPlain = (key.length > 1 && key !== 'Dead') || /^[ -~]$/.test(key) || (ctrlKey && altKey);
  const meant = isPlain ? null : (WITH_OPTION[key] ?? /^(?:Key|Digit)(.)$/.exec(code)?.[1]);
  return (meant ?? key).toLowerCase();
}
