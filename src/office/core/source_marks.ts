/**
 * "[1]", "[2, 3]", and as services with a search of their own write it: "[[1]](…)", "([site](…?utm_source=openai))". Behind
 * "Guests:" or "4 x", a "[9]" is a number that the owner is to fill in.
 */
const SOURCE =
  /(?<=\S)[ \t]?(?:(?<!(?::|×|\bx) ?)(\[\d{1,2}(?:, ?\d{1,2})*\])(?!\()|\[\[\d{1,2}\]\]\([^()\s]*\)|\((?:\[[^\]\n]+\]\([^()\s]+[?&]utm_source=openai\)(?:[,;] ?)?)+\))/g;

/** What follows numbers that the owner is to fill in: "[80] mm", "[3]-[5] days", "[4] x [6]". */
const UNIT =
  /^(?:[–-]\[?\d+\]?)?(?:"| ?(?:[%×]|in\)|(?:x|[cm]?m|inch(?:es)?|ft|feet|oz|lbs?|k?g|m[lL]|pieces?|pcs|percent|(?:business |working )?days?|weeks?|months?|years?|hours?|minutes?|Tage?n?|Wochen?|Stunden?|jours?|semaines?|heures?|días?|semanas?|horas?)\b))/;

/** Words in quotes whose source stands within them: no inch mark follows. */
const QUOTED = /(?:^|[\s(*_—–])"[^"]*$/;

/** Where a fact comes from is the owner's to know: no customer's letter, post or listing has a "[1]". */
export const withoutSources = (text: string): string =>
  text.replace(SOURCE, (mark: string, number: string | undefined, at: number) => {
    const behind = text.slice(at + mark.length);
    const line = text.slice(text.lastIndexOf('\n', at) + 1, at);
    const isToFillIn = number && UNIT.test(behind) && !(behind.startsWith('"') && QUOTED.test(line));
    return isToFillIn ? mark : '';
  });

/** Unless it says itself what that stands for. */
export const withoutStraySources = (text: string): string =>
  /^\W*1\b.*https?:/m.test(text) ? text : withoutSources(text);
