/** The first entries of a list that a customer typed with commas. */
export function entries(list: string, most: number): string[] {
  return list
    .split(',')
    .map((entry) => entry.trim())
    .filter((entry) => entry !== '')
    .slice(0, most);
}
