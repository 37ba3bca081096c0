/** "[1]", "[2, 3]", and as services with a search of their own write it: "[[1]](…)", "([site](…?utm_source=openai))". */
const SOURCE =
  /(?<=\S)[ \t]?(?:\[\d{1,2}(?:, ?\d{1,2})*\](?!\()|\[\[\d{1,2}\]\]\([^()\s]*\)|\((?:\[[^\]\n]+\]\([^()\s]+[?&]utm_source=openai\)(?:[,;] ?)?)+\))/g;
/** Where a fact comes from is the owner's to know: no customer's letter, post or listing has a "[1]". */
export const withoutSources = (text: string): string => text.replace(SOURCE, '');
/** Unless it says itself what that stands for. */
export const withoutStraySources = (text: string): string =>
  /^\W*1\b.*https?:/m.test(text) ? text : withoutSources(text);
