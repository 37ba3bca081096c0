/** The names typed with commas between. Names of items hold commas themselves: a known one stays whole. */
export function matchNames(text: string, known: readonly string[]): string[] {
  const whole = known.filter((name) => name.includes(',') && text.includes(name));
  const others = whole.reduce((left, name) => left.replace(name, () => ''), text);
  return [...whole, ...others.split(',').map((name) => name.trim())].filter(Boolean);
}
