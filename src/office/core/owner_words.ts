/** How models speak to the owner in the middle of what a customer gets. */

const NAMES = [
  '(?:(?:just|only) )?for you(?: only)?|for your eyes(?: only)?',
  "(?:(?:a few|some|my) )?(?:notes? )?(?:for|to) (?:you|the owner|owner)(?: only)?|(?:internal|owner['’]?s?) (?:notes?|costing|costs|numbers|figures|math)",
  '(?:(?:(?:things|what) to )?check )?before (?:you send|sending)(?: (?:it|this))?|gaps to fill(?: in)?',
  '[^()\\n:]{1,40}(?= \\((?:for you|internal|not for the customer)\\b)',
  '(?:(?:anmerkung(?:en)?|hinweise?|notas?|remarques?) )?(?:para (?:ti|usted|você)|pour (?:toi|vous)|für (?:dich|sie)|per (?:te|lei))',
].join('|');
/** Before them stand stars, hashes, a warning sign or a bracket; behind them perhaps "(not for the customer)". */
const HEAD = `^[^\\p{L}\\p{N}\\n]{0,12}(?:${NAMES})(?: \\([^()\\n]*\\))?`;
/** "For you:" on a line of its own. */
export const HEADS_NOTES = new RegExp(`${HEAD}[ \\t*_]*:?[ \\t*_]*$`, 'iu');
/** "Für Sie: ein Kaffee", "For you: 20% off": a post speaks so to its readers. Agents are told to say "For you:" in English. */
export const TO_READERS = new RegExp(
  [
    '^\\W*(?:para (?:ti|usted|você)|pour (?:toi|vous)|für (?:dich|sie)|per (?:te|lei))(?!\\p{L})(?![^]*(?:prüf|bestätig|confirm|vérifi))',
    '^\\W*for you\\W+(?:a free |[$€£]?\\d+ ?[%€]? off )',
  ].join('|'),
  'iu',
);
/** "For you:" with the first note behind it. */
export const BEGINS_NOTE = new RegExp(`${HEAD}[ \\t*_]*:[ \\t*_]*(?=\\S)`, 'iu');

const PIECE =
  'agreement|answer|bid|captions?|contract|draft|e-?mail|estimate|invoice|letter|listing|message|note|offer|posts?|proposal|quote|reply|response|text|version';
const AGREES =
  '(?:sure(?: thing)?|certainly|of course|absolutely|got it|done|no problem|okay|gerne?|klar|natürlich|¡?claro(?: que sí)?|¡?por supuesto|bien sûr)';
/** "Here's the reply:" */
export const OPENS = new RegExp(
  `^(?:${AGREES}[,.! ]+)?(?:here(?:['’]s| is| are)|below is|hier (?:ist|sind|kommt)|anbei|¡?aquí (?:tienes?|está|va)|voici)(?!\\p{L})[^\\n]*[:.!][^\\p{L}\\p{N}]*$`,
  'iu',
);
/** Customers are told "Here's what we found:", too, but not "Sure! Here's the letter:" or "Here's today's post!". */
export const CHATS = new RegExp(
  `^${AGREES}\\b.*\\b(?:${PIECE})\\b|\\b(?:captions?|draft|posts?(?! office)|ready to (?:send|use|post|copy)|you can (?:send|use|post|copy))\\b`,
  'i',
);
/** "Done! I've taken 10% off the labor." */
export const DID = new RegExp(
  `^(?:${AGREES}[,.! ]+)?i(?:['’]ve| have)? (?:just |also )?(?:added|adjusted|changed|corrected|fixed|kept|lowered|made|raised|reduced|removed|replaced|revised|rewritten|rewrote|rounded|shortened|softened|taken|took|translated|updated)\\b`,
  'i',
);
/** "Draft reply:" */
export const NAMES_LETTER =
  /^\W*(?:(?:draft|e-?mail|text|the|your) )*(?:answer|draft|e-?mail|letter|message|reply|response|text|antwort|entwurf|nachricht|respuesta|borrador|mensaje)(?: you can (?:send|use))?(?: (?:for|to|an|für|a|para) [^:\n]{1,40})?\W*$/i;
const YOUR_QUESTION =
  /^\W*(?:about|as for|on|regarding|to answer) (?:your question\b|[^:.\n]{2,40}:[ \t*_]*(?:yes|no)\b)/i;
/** "Short answer: yes", "Yes, that's allowed. Here's the updated e-mail:", where the letter comes below. */
const ANSWERS = [
  /^\W*(?:(?:short|quick) )?answer[ \t*_]*:/i,
  /^\W*(?:yes|no|usually|generally|technically)\b[ \t*_]*[,.:;—–-]/i,
  new RegExp(
    `[.!?] here(?:['’]s| is) (?:the|your|an?) (?:[\\w-]+ ){0,3}(?:${PIECE})\\b[^.\\n]*[:.]\\s*$`,
    'i',
  ),
  // "Great news! Here's a note you can send her. 15% comes to $61.88."
  new RegExp(`[.!?] here(?:['’]s| is) an? (?:[\\w-]+ ){0,4}(?:${PIECE})\\b`, 'i'),
  // "**Can she get her money back?** Usually, yes."
  /^\*\*(?:[^*\n]{4,80}\?\*\*|(?:about|regarding) [^*\n]{2,40}:\*\*) *\S/i,
];
export const answersOwner = (block: string): boolean => ANSWERS.some((words) => words.test(block));

/** A contract has its "Changes:". */
const CHANGES =
  /^\W*(?:changes (?:i )?made|summary of changes|what(?:['’]s| i(?:['’]ve)?)? changed)[ \t*_]*(?::|\n|$)/i;
/** The offer to write it anew in German, Spanish and French, and what else no customer reads there. */
const OFFERS_ABROAD = new RegExp(
  [
    "(?:^|\\P{L})(?:he (?:supuesto|asumido)|j[’']ai supposé)(?!\\p{L})",
    '^\\W*anmerkung(?:en)?:[^]* bitte [^.\\n]{0,40}(?:ergänzen|eintragen|einfügen)(?! sie)',
    '^\\W*(?:soll ich|(?:falls|wenn) (?:sie|du) (?:möchten|möchtest|wollen|willst),? kann ich|si quieres,? puedo|möchte(?:n sie|st du),? dass ich)(?!\\p{L}).*(?:schreib|formulier|übersetz|kürz|version)',
  ].join('|'),
  'iu',
);
/** Not "before you send your order" or "before you send it back". */
const BEFORE_SENDING =
  'before (?:you )?send(?:ing)?(?: (?:it|this|(?:the|this) (?:e-?mail|letter|message|reply|quote|estimate|invoice|proposal|contract|post|text))\\b(?! (?:back|in|to (?:me|us))\\b)|(?! ?\\w))';
const SPEAKS_OF_IT = new RegExp(
  `\\b(?:assum(?:ed|ing|ptions?)|i(?:['’]ve)? (?:left|kept|used|guessed|didn['’]t|couldn['’]t)|${BEFORE_SENDING}|double-check|you (?:may|might) want to|placeholders?)\\b`,
  'i',
);
export const speaksOfIt = (block: string): boolean => SPEAKS_OF_IT.test(block);

/** What comes with a post, and isn't posted. */
const WITH_POST =
  /^\W*(?:(?:photo|image|picture|visual|video) (?:idea|suggestion)s?|best time to (?:post|send)|(?:suggested )?alt text)[ \t*_]*:/i;
/** A bid's or an applicant's "References" are earlier customers. */
const SOURCES = /^\W*(?:(?:web )?sources?[ \t*_]*(?::|\n|$)|references\b[^]*https?:)/i;
/** What is no part of a letter that has its signature already, though notes for the owner come below it. */
const ABOVE_NOTES = [YOUR_QUESTION, SOURCES, SPEAKS_OF_IT];
/** The same where there are none: an offer, sources, a note. */
const BELOW_SIGNATURE = [
  /^\W*(?:(?:shall i|(?:if you['’]d like,? )?i can) (?:also )?(?:write|draft|make|turn|create|shorten|rewrite|adjust|translate)\b|(?:just )?let me know if you(?:['’]d| would)? (?:like|need|want) (?:me |any )?.*\b(?:adjust|changes|edits|shorter|tweaks?|version)\b|feel free to (?:adjust|change|edit|tweak))\b/i,
  /^\W*(?:details|prices|things) to (?:add|check|confirm)\b/i,
  /^\W*(?:why (?:this|it) works|(?:word|character) count|best time to send(?: (?:it|this))?[ \t*_]*:|(?:pro |quick |send )?tips?[ \t*_]*:.*\bsend it\b)/i,
  // Whoever walks dogs asks "Would you like us to pick him up?"
  /^(?!.*\b(?:us|we|your)\b).*\byou\b.*\b(?:him|he|her|she)\b.*\?\s*$/i,
  ...ABOVE_NOTES,
];
const LACKS =
  /\bi (?:don|didn|couldn)['’]t\b[^.\n]*\b(?:in )?your (?:price |sales )?(?:list|tax|rate|prices?)\b/i;
/** What else no estimate, invoice or proposal says to its customer. A seller is told what a house brings, too. */
const BELOW_PAPER = [
  SOURCES,
  CHANGES,
  LACKS,
  /^\W*(?:your )?(?:margin|markup|profit)(?: check)?[ \t*_]*:[^]*[$€£%]/i,
  /\byou(?:['’]d| would|['’]ll| will)? (?:keep|make|clear)\b.*[$€£].*\b(?:before (?:your )?labor|on this (?:job|one))\b/i,
  /^\W*(?:double-?check\b.*\bprices?\b|(?:reminder|remember|don['’]t forget)\b.*\b(?:attach your|fill in))\b/i,
];
/** At the end of any other piece only what can't be meant for a customer. */
const AT_END = [
  WITH_POST,
  OFFERS_ABROAD,
  /^\W*(?:about )?\d+ characters\W*$/i,
  /\b(?:your|our) (?:usual |own )?costs?\b.*\b(?:profit|margin|markup|(?:keep|make|earn) (?:about )?\$)/i,
  // "Want me to make one for you? Comment below!" ends a post.
  /^(?!.*\b(?:one for you|call|comment|dm|(?:message|text) me)\b)\W*(?:(?:would|if|let me know if) you(?:['’]d| would)? like me|want me|shall i)\b.*\b(?:draft|shorten|rewrite|shorter|longer|versions?|captions?|e-?mail|letter|message|posts?|reply|text|tone)\b/i,
];

/** Below several drafts. Below one it may be what a customer is told of a quote's options. */
const PICKS = [
  /^\W*i(?:['’]d| would) (?:go with|pick|recommend|send|suggest|use) (?:the (?:first|second|short|long|formal|friendly)|option|version|number)\b/i,
];

/** Whether the block speaks to the owner after a letter that is signed, a paper for a customer, or at an answer's end. */
export function followsPiece(
  block: string,
  after: 'letter' | 'told' | 'paper' | 'article' | 'drafts' | 'end',
): boolean {
  const signs = {
    letter: BELOW_SIGNATURE,
    told: ABOVE_NOTES,
    paper: BELOW_PAPER,
    article: [SOURCES],
    drafts: PICKS,
    end: AT_END,
  }[after];
  return !/^\W*p\.? ?s\b/i.test(block) && signs.some((words) => words.test(block));
}
