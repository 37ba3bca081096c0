/**
 * Marks of web sources: "[1]", "[2, 3]", and the forms that AI services with their own web search use,
 * "[[1]](…)" and "([site](…?utm_source=openai))". After "Guests:" or "4 x", a "[9]" is no source but a number
 * that the owner has to fill in.
 */
const SOURCE =
  /(?<=\S)[ \t]?(?:(?<!(?::|×|\bx) ?)(\[\d{1,2}(?:, ?\d{1,2})*\])(?!\()|\[\[\d{1,2}\]\]\([^()\s]*\)|\((?:\[[^\]\n]+\]\([^()\s]+[?&]utm_source=openai\)(?:[,;] ?)?)+\))/g;

/**
 * Units that follow a number in brackets. They show that the owner has to fill it in: "[80] mm", "[3]-[5]
 * days", "[4] x [6]".
 */
const UNIT =
  /^(?:[–-]\[?\d+\]?)?(?:"| ?(?:[%×]|in\)|(?:x|[cm]?m|inch(?:es)?|ft|feet|oz|lbs?|k?g|m[lL]|pieces?|pcs|percent|(?:business |working )?days?|weeks?|months?|years?|hours?|minutes?|Tage?n?|Wochen?|Stunden?|jours?|semaines?|heures?|días?|semanas?|horas?)\b))/;

/**
 * Matches a quote that is still open before a "[2]". In `"Prices rose [2]"`, the last `"` closes the quote, and [2]
 * is a source. In `a [2]" pipe`, the `"` means inches, and the owner has to fill in the number.
 */
const QUOTED = /(?:^|[\s(*_—–])"[^"]*$/;

/** Removes source marks. They are for the owner: a customer's letter, a post or a listing must not have a "[1]". */
export const withoutSources = (text: string): string =>
  text.replace(SOURCE, (mark: string, number: string | undefined, at: number) => {
    const behind = text.slice(at + mark.length);
    const line = text.slice(text.lastIndexOf('\n', at) + 1, at);
    const isToFillIn = number && UNIT.test(behind) && !(behind.startsWith('"') && QUOTED.test(line));
    return isToFillIn ? mark : '';
  });

/** Removes source marks, unless the text itself lists what they stand for. */
export const withoutStraySources = (text: string): string =>
  /^\W*1\b.*https?:/m.test(text) ? text : withoutSources(text);
