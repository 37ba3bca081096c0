/** "60 × 25 × 4.2 mm", in the words of the engine's makers (`mm` in makers/shared/answer.py). */
export function modelSize(sides: readonly number[]): string {
  // Without the last bits of a sum, which would tell 72.5 as 72 here and as 73 there.
  const words = sides.map((mm) => +(+mm.toFixed(2)).toFixed(mm < 10 ? 1 : 0));
  return `${words.join(' × ')} mm`;
}
