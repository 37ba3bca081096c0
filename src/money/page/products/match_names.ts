/** Splits the typed text at its commas. A name may contain a comma itself, so names in `known` are not split. */
export function matchNames(text: string, known: readonly string[]): string[] {
  const unsplit = known.filter((name) => name.includes(',') && text.includes(name));
  const rest = unsplit.reduce((left, name) => left.replace(name, () => ''), text);
  return [...unsplit, ...rest.split(',').map((name) => name.trim())].filter(Boolean);
}
