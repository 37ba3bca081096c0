export const LIM = Object.freeze({
  answer: 40000,
  rows: 50,
  phrase: 60,
  paste: 20000,
  tips: 3,
  tip: 200,
  basis: 200,
  priceMax: 100000,
});
