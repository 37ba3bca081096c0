const STREET =
  'st|street|ave|avenue|rd|road|ln|lane|dr|drive|ct|court|cir|circle|way|blvd|boulevard|pl|place|ter|terrace|pkwy|parkway|hwy|highway|trail|close|crescent|gardens|sq|square|mews|hollow|loop|ridge|trl|xing|cv';
/** "300 ft of gravel road", "20 minutes on the way" */
const MEASURED =
  'sq|ft|feet|foot|inch|mm|cm|mi|miles?|tons?|x|minutes?|hours?|days?|an?|the|of|in|on|for|and|to|per|by';
/** Words of their own, too: they end a street's name only where an address is likely. */
const ALSO_STREET = String.raw`bend|cottages|cove|creek|crossing|glen|grove|heights|hill|knoll|landing|manor|orchard|parade|pike|rise|springs|vista|wharf|(?:bank|garden|pass|path|point|row|run|view|woods|yard)(?= in\b|[,.?!\n]|$)`;
const ADDRESS = new RegExp(
  [
    String.raw`\b\d+ (?:bis|ter) (?:rue|avenue|boulevard|impasse|chemin|place|allée|quai) [\p{L}'’ -]+?(?=[,.?!\n]|$)`,
    String.raw`\b\d+[a-z]?(?:-\d+)? (?:[nsew]{1,2}\.? )?(?:(?!(?:${MEASURED})\b)[\p{L}\d'’.]+ ){1,3}?(?:${STREET})\b(?: (?:${STREET})\b)?\.?`,
    // "at her house 22 willow bend", "is 9 beech grove listed"
    String.raw`(?<=^|\b(?:at|to|near|from|if|for|is|does|of|house|home|address|lives?)[,:]? |, )\d{1,5}[a-z]? (?:(?!(?:${MEASURED}|cubic|weeks?|months?|years?|percent)\b)[\p{L}'’]+ ){1,2}(?:${ALSO_STREET})\b`,
    // "the path at 808 ridgeline", not "bake at 350 degrees"
    String.raw`(?<=\b(?:at|near) )(?:\d{3,5}|\d\d(?= \p{L}+ \p{L}+(?<!s)(?:[,.?!\n]|$))) (?!(?:${MEASURED}|percent|degree|fahrenheit|celsius|grit|each|every|noon|\p{L}+s)\b)\p{L}{4,}(?: (?!(?:${MEASURED})\b)\p{L}+)?(?=[,.?!\n]|$)`,
    // "1803 n juniper", "1217 e 63rd"
    String.raw`\b\d{2,5} [nsew]{1,2}\.? (?:(?!(?:${MEASURED})\b)\p{L}{3,}|\d+(?:st|nd|rd|th)\b)`,
    String.raw`\b[nsew]?\d+ (?:(?:old|us|state) )*(?:highway|hwy|route|county (?:road|rd) [a-z]{1,2}\b|county (?:road|rd))(?: \d+)?\b`,
    String.raw`(?:\b\d+[a-z]?,? )?\b(?:rue|calle|viale|avenida|rua|ulica|ul\.) (?:de[ls]? |d[ao]s? )?(?:l[ao]s? )?(?:\p{L}+|\d+),? (?:(?:n[uú]mero|nr?[.º°]|#) ?)?\d+`,
    String.raw`\b\d+[a-z]?,? (?:rue|avenue|boulevard|place(?! (?:cards?|mats?|names?|settings?))|impasse|chemin|allée|quai|cours) [\p{L}'’ -]+?(?=[,.?!\n]|$)`,
    String.raw`(?<!\p{L})\p{L}+(?:stra(?:ß|ss)e|str\.|weg|gasse|platz|allee|straat|laan|gracht|gatan|gaten|vej) ?\d+\w?`,
    // "Frau Demirel in der Wolfsschlucht 9"
    String.raw`(?<=(?<!\p{L})(?:frau|herrn?|familie|fam\.) \p{L}+,? )(?:a[mn]|auf|i[mn]|unter|vor|zu[mr])(?: de[mnr])? \p{L}{3,} \d{1,3}[a-z]?\b(?!\.)`,
    String.raw`(?<=\b(?:at|by|from|near|off|on) )(?:(?!(?:${MEASURED}|flash|hard|test)\b)[\p{L}\d'’]+ ){1,2}(?:street|road|lane|avenue|terrace|crescent|boulevard|parkway|hollow|drive)\b(?: \d{1,5}[a-z]?\b(?! (?:${MEASURED})\b))?`,
    String.raw`\b(?:apt|apartment|unit|suite|flat|rural route|p\.? ?o\.? box)\.? #?\d+\w?\b(?! (?:tons?|btu|kw|bed|bath|room))(?:,? (?:(?!(?:${MEASURED})\b)[\p{L}'’]+ ){1,2}?(?:${STREET}|house|lodge|mansions|towers?)\b)?`,
  ].join('|'),
  'giu',
);
/** "Via Roma 5", "LS1 6DT", "K1P 5K6", "Akron, OH 44301", "10115 Berlin", "3511 AH Utrecht" */
const BY_CAPITALS =
  /\bVia \p{Lu}\p{L}+,? \d+|\b[A-Z]{1,2}\d[A-Z\d]? \d[A-Z]{2}\b|\b[A-Z]\d[A-Z] ?\d[A-Z]\d\b|\b(?!19|20)\d{4} [A-Z]{2}(?= \p{Lu}\p{Ll})|(?<=\b[A-Z]{2},? )\d{5}(?:-\d{4})?\b|\b\d{5}(?= \p{Lu}\p{Ll})/gu;
/** "Am Bach 3", "Unter den Linden 77", "Berliner Ring 40", "Plaza Nueva 3" */
const ABROAD = new RegExp(
  [
    String.raw`(?<!\p{L})(?:A[mn]|Im|In|Auf|Unter|Zu[mr]|Beim?|Hinter|Vor)(?: de[mnr])?(?! (?:Januar|Februar|März|April|Mai|Ju[nl]i|August|Oktober|\p{L}+(?:ember|tag|woch)) )(?: \p{Lu}\p{L}+){1,2} \d{1,3}[a-z]?(?=[,.;?!)\n]|$| in | \d{4,5}\b)`,
    String.raw`(?<!\p{L})\p{Lu}\p{L}+(?:ufer|damm|steig|graben|chaussee| (?:Ring|Damm|Allee|Platz|Stra(?:ß|ss)e|Str\.|Weg|Ufer|Markt|Gasse|Chaussee)) \d{1,3}[a-z]?\b`,
    String.raw`(?<!\p{L})(?:Plaza|Paseo|Camino|Ronda|Travesía|Piazza|Corso|Praça)(?: del?)?(?: l[ao]s?)?(?: \p{Lu}\p{L}+){1,2},? \d+`,
  ].join('|'),
  'gu',
);
/** "5 Park View", "18 The Paddock". In small letters it may be a 30 minute walk. */
const BY_NAME =
  /\b\d{1,4}[a-z]?,? (?:(?:\p{Lu}[\p{L}'’]+ ){1,2}(?:Croft|Fields|Grove|Hill|Parade|Quay|Rise|Row|Vale|View|Walk|Wharf)\b|The \p{Lu}\p{Ll}+(?: \p{Lu}\p{Ll}+)?(?=[,.?!\n]|$)(?:, (?:\p{Lu}\p{Ll}+ ){1,2}(?:Lane|Road|Street|Close|Hill|Green)\b)?)/gu;
/** "at 4417 Juniper Loop", "417 N. Sycamore", "home at 19 Elm": whatever the street is called. "2019 Ford Transit" is none. */
const AT_NUMBER =
  /(?:(?<=\b(?:at|near|around|from|of|to|for|on|by|is|lives?) )\d{1,5}|(?<!\b(?:do|are|order|buy|print) )\b(?!(?:19|20)\d\d )\d{3,5})[a-zA-Z]? (?:[NSEW]\.? \p{Lu}\p{Ll}+|\p{Lu}\p{Ll}+ \p{Lu}\p{Ll}+)|(?<=\b(?:at|(?:home|house|address|property|place|job|site|lives?)(?:['’]s| is)? on) )\d{1,5}[a-z]? (?!Noon)\p{Lu}\p{Ll}+/gu;
/** "Client: Faith Carpenter, 2 Church End", "Dawn Ferraro, 21 Pine", "on Gladstone Terrace", "lives on Dove Trail" */
const STANDS_ALONE = new RegExp(
  [
    String.raw`(?<=(?<!\x01)[,:;(] ?)(?!(?:19|20)\d\d )\d{1,5}[a-z]? \p{Lu}[\p{L}'’]+(?: \p{Lu}\p{Ll}+|(?=[,.?!\n]|$))`,
    String.raw`\b(?:\p{Lu}[\p{L}'’]+ ){1,2}(?:Street|Road|Lane|Avenue|Terrace|Crescent|Boulevard|Parkway|Mews|Hollow)\b`,
    String.raw`(?<=\b(?:at|off|on) )(?!Google )(?:\p{Lu}[\p{L}'’]+ ){1,2}(?:Bend|Circle|Close|Court|Cove|Drive|Gardens|Pike|Place|Ridge|Row|Run|Square|Trail|Way)\b`,
    String.raw`(?<!\p{L})\p{Lu}\p{Ll}{3,}(?:(?:stra(?:ß|ss)e|gasse)\b|str\.)`,
  ].join('|'),
  'gu',
);
/** The same in a product's name, where "250 Business Cards" are pieces. */
const AT_NUMBER_IN_NAME =
  /(?<=\b(?:at|near|around) )\d{1,5}[a-z]? (?:[NSEW]\.? )?\p{Lu}\p{Ll}+(?: \p{Lu}\p{Ll}+)?|\b\d{1,5}[a-z]? [NSEW]\. \p{Lu}\p{Ll}+/gu;
/** "jan ostrander 356 whispering pines", "jan, 14 heron cove". "jan 350 wedding invites" are pieces. */
const BESIDE_SOMEBODY = new RegExp(
  String.raw`(?<=\0,? )(?!(?:19|20)\d\d )(?:\d{1,5}[a-z]?(?: \p{L}+){1,2} (?:${ALSO_STREET})\b|\d{2,4}[1-46-9](?: (?!(?:${MEASURED})\b)[\p{L}\0]{3,}){2}(?=[,.?!\n]|$))`,
  'giu',
);
/** What buyers call themselves on marketplaces ("dragon.queen_88"), and those who were known and taken out before. */
const HANDLE = /\[name\]|(?<![\p{L}\d])@[\p{L}\d][\p{L}\d_.]*|\p{L}[\p{L}\d.]*_[\p{L}\d_.]+/gu;

/** What is taken out leaves one of these for each character, so that the words around it stay where they are. */
export const GONE = { name: '\0', address: '\x01' };

const address = (found: string) => GONE.address.repeat(found.length);

/** The text from which people were taken out, without the house number and street beside them. */
export const withoutTheirHomes = (text: string): string => text.replace(BESIDE_SOMEBODY, address);

/** The text without where somebody lives, and without what buyers call themselves. */
export function withoutAddresses(text: string, ofProducts = false): string {
  return [
    ABROAD,
    ADDRESS,
    BY_CAPITALS,
    BY_NAME,
    ...(ofProducts ? [AT_NUMBER_IN_NAME] : [AT_NUMBER, STANDS_ALONE]),
  ]
    .reduce((left, one) => left.replace(one, address), text.replace(/[\0\x01]/g, ' '))
    .replace(HANDLE, (found) => GONE.name.repeat(found.length));
}
