/** Writes a size as "60 × 25 × 4.2 mm", exactly like the engine (`mm` in makers/shared/answer.py). */
export function modelSize(sides: readonly number[]): string {
  // Rounded to 0.01 mm first. Otherwise 72.5 and 72.499999, the same size measured in two ways, would read 73 and 72.
  const words = sides.map((mm) => +(+mm.toFixed(2)).toFixed(mm < 10 ? 1 : 0));
  return `${words.join(' × ')} mm`;
}
