/** "[1]", "[2, 3]", and as services with a search of their own write it: "[[1]](…)", "([site](…?utm_source=openai))". */
const SOURCE =
  /(?<=\S)[ \t]?(?:(?<!(?::|×|\bx) ?)(\[\d{1,2}(?:, ?\d{1,2})*\])(?!\()|\[\[\d{1,2}\]\]\([^()\s]*\)|\((?:\[[^\]\n]+\]\([^()\s]+[?&]utm_source=openai\)(?:[,;] ?)?)+\))/g;

/** What follows numbers that the owner is to fill in: "[80] mm", "[3]-[5] days", "[4] x [6]". */
const UNIT =
  /^(?:[–-]\[?\d+\]?)?(?:"| ?(?:[%×]|in\)|(?:x|[cm]?m|inch(?:es)?|ft|feet|oz|lbs?|k?g|m[lL]|pieces?|pcs|percent|(?:business |working )?days?|weeks?|months?|years?|hours?|minutes?)\b))/;

/** Where a fact comes from is the owner's to know: no customer's letter, post or listing has a "[1]". */
export const withoutSources = (text: string): string =>
  text.replace(SOURCE, (mark: string, number: string | undefined, at: number) =>
    number && UNIT.test(text.slice(at + mark.length)) ? mark : '',
  );

/** Unless it says itself what that stands for. */
export const withoutStraySources = (text: string): string =>
  /^\W*1\b.*https?:/m.test(text) ? text : withoutSources(text);
