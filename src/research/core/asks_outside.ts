import { OUT_THERE } from './known.js';

const matching = (...some: string[]) => new RegExp(String.raw`(?<!\p{L})(?:${some.join('|')})`, 'iu');

/** The owner explicitly asks for a web search. */
export const ASKED = matching(
  String.raw`look (?:\w+ ){0,3}up\b|search (?:for|the|online)|(?:check|find|search|verify|confirm)\b(?:(?!\b(?:with|our|my|whether|if|that)\b)[^.?!\n]){0,40}\bonline\b(?! (?!(?:and|first|before|for|how|if|what|where|whether|which|who)\b)\p{L})|on the (?:web|internet)|research|find out`,
  String.raw`finde?\b[^.?!\n]{0,40}\bheraus|herausfinden|(?<=(?:^|[.?!\n])\s*)(?:trouve(?:z|r)?(?:-moi)?|averig[uü]\p{L}*|encuentra|trova(?:mi)?|encontr[ae]|procur[ae](?! (?:que|n[ãa]?o|\p{L}+[aei]r(?:l[aeo]s?|se)?)(?!\p{L}))) (?!(?:\p{L}+ )?(?:noms?|titres?|slogans?|idées?|nombres?|títulos?|ideas?|nomi|nomes?)(?!\p{L}))`,
  String.raw`dowiedz się (?!od )|(?:wy|po)szukaj |(?:sprawdź|znajdź)(?!\p{L})[^.?!\n]{0,40} w internecie`,
  'recherchier|ta reda på|googla|im internet|en internet|na (?:inter)?net(?![a-z])|busca(?:r|me)? |recherche(?:r|z)? |cherche(?:r|z)? |cerca su |cerca online|pesquis',
);

/** Questions that the web can't answer: about the shop's own records, or about how to word something. */
const ABOUT_SHOP = matching(
  String.raw`owes?\b|(?:did|have|had|were) (?:we|i)\b|do (?:we|i) have\b(?! to\b)|costs? us\b|(?:is|are) left\b|what['’]?s left|status of\b|my (?:list|calendar)|take us\b|(?:do|are) we (?:make|earn|spend|sell)\b|of our\b|what sold (?:\w+ )?(?:this|last) (?:week|month|year)\b(?! on\b)|(?:our|my) (?:\w+ )?(?:best|most|own|jobs?|orders?|stock|showings?|prices?|costs?)\b`,
  String.raw`(?:how many|which|when|where)\b[^.?!\n]{0,30}\b(?:orders?|invoices?|parcels?|showings?|spools?|closing)\b`,
  String.raw`latest (?:invoice|draft|version|order|offer)|(?:what|how) (?:do|should|can) i (?:tell|say|write|post|answer|reply|word|phrase|explain|announce)|(?:polite|nice|friendl\w+|better|shorter) (?:way|word)`,
  'schuldet|haben wir|unsere? (?:preise?|kosten|aufträge)|nos debe|nuestr[oa]s? |nous doit|nos (?:prix|commandes)|avons-nous|ci deve|nos deve',
);

export const isOwn = (ask: string): boolean => ABOUT_SHOP.test(ask);

/** Topics that need a web search in every task. */
const OUTSIDE = matching(
  String.raw`competitors?|trends?\b|trending|latest|news\b|going rate|market prices?|(?:housing|target) market|market for\b|median\b|(?:prices?|rates?|market) (?:this (?:week|month|year)|right now|today)`,
  String.raw`minimum wage|regulations?|laws?\b|legal(?:ly)?|allowed\b|need insurance|building codes?|(?:property|sales) tax|vat\b|grants? for|rebates?\b|(?:tax|interest|mortgage) (?:rates?|credits?)|statistics?|customs\b`,
  String.raw`(?<!\b(?:our|my|your) )(?:opening|business|store) (?:hours|times) (?:of|at)\b`,
  String.raw`(?<!\b(?:the|our|my|your|a|h(?:is|er)|their) )suppliers?|(?:where|places?) (?:to|can (?:i|we)) buy|in stock|reviews of|sources? (?:for|of)\b|find (?:an?|some|me|local|nearby|new) (?!(?:\p{L}+ )?(?:ways?|words?|names?|titles?|slogans?|ideas?|times?|dates?|days?)\b)|(?:resale|market) value|comparable (?:homes?|listings?|sales?)`,
  'wann (?:öffnet|schließt) (?!unser|mein)|quelles aides|quels sont les horaires|qué (?:ayudas|documentos|requisitos)|cuál es el horario|subvenci|fördermittel|vorschrift|genehmigung|zuschuss|zuschüsse|förderung|mindestlohn|angesagt|marktpreis|permisos?|normativa|tendencia|réglement|à la mode|tendance|regolament|tendenz',
  // Not "Schreib dem Lieferanten": that is the owner's own supplier.
  String.raw`(?<!(?<!\p{L})(?:de[mnr]|unser\p{L}*|mein\p{L}*|el|al|del|nuestro|mi|le|au|du|notre|mon|il|nostro|mio|o|ao|do|nosso|meu) )(?:lieferant|proveedor|fournisseur|fornitor|fornecedor)`,
);

/** Topics that need a web search, unless a task only mentions them, as in "Tell Bob that the permit arrived". */
const MENTIONED = matching(
  String.raw`permits?\b|licen[cs]es?\b|average\b|current(?:ly)? (?!customers?|orders?)`,
);
const NEEDED = /\?|\b(?:need|requir|rules?|costs?|prices?|rates?)/i;

/** Tasks that only need something written or done. */
const WRITING = matching(
  'thank(?: |-)?you|thanks',
  String.raw`reply|respond|answer (?:this|the|her|his|their|mrs?\b|ms\b)`,
  'rewrite|re-?word|rephrase|proofread|polish\b|shorten|make it (?:shorter|longer|friendlier)|translate',
  String.raw`summari[sz]e|calculate|add up|compare (?:these|the (?:two|three|drafts?))\b|outline\b|brainstorm|suggest\b|think of|come up with|turn (?:this|these|the)|(?<=^\s*)plan\b|agenda|call list|print list`,
  String.raw`apolog|welcome|congratulat|birthday|condolence|follow(?: |-)?up|remind|slogans?|taglines?|headlines?|names? for\b`,
  String.raw`(?:write|draft|create|prepare|make|give me|(?<!to )send)\b[^.!?\n]{0,40}\b(?:emails?|reply|replies|texts?|messages?|notes?|letters?|captions?|posts?|bio|tweets?|newsletters?|scripts?|descriptions?|invoices?|estimates?|checklists?|lists?|questions|proposals?|invitations?|gift cards?|polic(?:y|ies)|greetings?)`,
  String.raw`(?<=^\s*)(?:tell|explain|thank|send|ship|book|email|text|call|add|put|refund|change|move|cancel|schedule|ask|invoice|chase|write (?:to|an?)|make (?:our|the|this|an?))\b`,
  String.raw`schreib|antwort|danke|bedank|escrib|respond|agradec|écri[svt]|répond|remerci|scriv|ringrazi|escrev|skriv|svara?(?!\p{L})|tacka|kan du göra`,
);

/** Questions about prices elsewhere, and about what other people like, use and recommend. */
const ELSEWHERE = matching(
  String.raw`(?:what(?:['’]?s)?|how much|price|fair|compare)\b[^.?!\n]*\b(?:costs?|charges?|prices?|sells?|sold|rent|fees?|worth|for|run)\b|how much (?:is|are)\b|compare (?!(?:these|this|the (?:two|three|drafts?))\b)|cheap(?:er|est)\b|charging\b|an hour\b|recipes? for\b|(?:prices?|costs?|fees?|rates?|tax(?:es)?|price) (?:of|in|for|to|near|per)\b`,
  String.raw`what['’]?s new|new in|price check|how (?:do|should) (?:i|we) price|(?:does|do) (?!(?:we|i|our|my)\b)[^.?!\n]{2,40} (?:require|allow|accept)\b|in (?:fashion|style|demand)|popular|best(?!\p{L}| regards)|(?:top|best)[ -]selling|top \d+|worth it|better (?:than|for)|(?:food|dishwasher|skin|child|pet)[ -]safe|safe (?:for|around|on)|work(?:s|ing)? (?:best|well|for)|programs? (?:in|for)`,
  String.raw`(?:what|how|will|wie|quel|qué)\b[^.?!\n]*\b(?:weather|forecast|wetter|temps|météo|tiempo)\b|difference between (?!th|my|our)|how long is the wait (?!for our|at our)|still (?:sold|made)\b`,
  'was (?:kostet|kosten|verlangen|nehmen)|cu[aá]nto (?:cuesta|cobran|vale)|combien (?:co[uû]te|vaut|prend)|quanto (?:costa|custa|cobra)|wat kost|vad kostar|ile kosztuj',
  // Typed as into a search engine: "Schellackpolitur Preis"
  String.raw`(?<=^\s*[\p{L}-]{6,} (?:[\p{L}-]{5,} )?)preis\s*$`,
  '(?:precio|prix|prezzo|preço|tarif) (?:medi|moyen|médi)|durchschnitt|stundenlohn',
);
const QUESTION =
  /\?|^\s*(?:(?:i )?need to know|check the weather|what|when|which|who|where|how|is|are|do|does|did|can|find|compare|was (?:ist|sind|gilt|hilft)|darf|kann|muss|braucht?e?|wann|wer|wie(?:viel)?|wo|welche[mnrs]?|qu[eé]|cu[aá]nto|cu[aá]l|cu[aá]ndo|d[oó]nde|combien|quand|quel(?:le)?s?|quanto|quando|quale?|dove|hoeveel|welke?)(?!\p{L})/iu;
/**
 * Words of a question about this shop, this text, or what somebody does. "Han" and "mitt" are Swedish for "he" and "my",
 * but not in the Spanish "han subido" and the English "oven mitt".
 */
const HERE =
  /(?<!\p{L})(?:we|us|our|i|me|my|mine|th(?:is(?! (?:spring|summer|fall|autumn|winter|season|year|month|weekend)\b)|ese|ose)|he|she|him|hers?|his|they|them|did|to(?:day|morrow)|heute|morgen|due|next week|(?:mon|tues|wednes|thurs|fri|satur|sun)days?|invoices?|orders?|customers?|\d+%|paid|bezahlt|rechnungen|kund\w+|facturas|factures|client[ae]s?|fatture|ich|mir|wir|uns|unser\w*|mein\w*|mis?|nuestr\w*|je|mon|mes|nos|nous|notre|mi[ao]|noi|meus?|minhas?|noss[oa]s?|temos|vendemos|gast[aá]mos|faturas?|jag|mig|(?<=(?:för|kostar|på|till|är) )mitt|mina|han(?! \p{L}+o(?!\p{L}))|hon|honom|henne|hennes|nam|nasz\p{L}*|(?:mån|tis|ons|tors|fre|lör|sön)dag|betalat)(?!\p{L})/iu;
/** Questions about the state of the owner's work: "Is the sign ready?", "Has Bob signed?" */
const STATE =
  /^\s*has\b|\b(?:is|are) \p{L}+ coming\b|\b(?:is|are|has|have|was|were) (?:the|[\p{L}’']+['’]s) [^.?!\n]*\b(?:back|done|finished|going|gone|here|in|made|on|out|packed|paid|ready|right|sent|shipped|there)\b/iu;
/** The "I" in general questions, such as "How do I get rid of ants?" */
const I_SHOULD =
  /\b(?:(?:do|can|should|could|must) (?:i|we|you)|(?:darf|kann|muss|soll(?:te)?) (?:ich|man|wir)|(?:dois|puis)-je|(?:får|kan|ska|måste|bör) (?:jag|man|vi))\b/gi;

/** Questions about other businesses: "When does the DMV open today?", "Check if FedEx delivers to PO boxes" */
const OTHERS_DO =
  /(?:[Ww]hat time|[Ww]hen) (?:does|do|is) (?:the )?(?:[\p{Ll} ]+ in )?\p{Lu}[^.?!\n]*\b(?:open|close|start)/u;
const CHECK = /^\s*check (?:if|whether)\b/i;

/**
 * The owner wants to answer a customer. Questions in such a task are for the shop, not for the web: "Buyer wrote: do
 * you ship to Canada? say yes".
 */
export const TO_ANSWER = matching(
  String.raw`(?:answer|reply|respond)\b|(?:write|text) (?:back|her|him|them|yes|no)\b|say (?:yes|no|ok)\b|tell (?:her|him|them)\b|(?:be)?antwoo?r[dt]|(?:be)?svara?(?!\p{L})|répon[ds]|respond[ae]|resp(?:ue|o)sta|contesta|rispo(?:nd|sta)|odp(?:owied|isz)|\p{L}+-lhes?(?!\p{L})`,
  String.raw`(?:sage? (?:ih[rm]|ihnen)|dis-(?:lui|leur)|d[ií](?:le|les)|di(?:lle|gli)|zeg (?:haar|hem|hun)|säg (?:att|till|henne|honom|dem)|napisz (?:jej|mu|im))(?!\p{L})`,
  String.raw`(?:wrote|writes|says?|asks|asked)\s*:|(?:buyer|customer|client|msg|message|question|e-?mail|text)\b[^.:?!\n]{0,20}:`,
);
const OF_THE_SHOP = matching(
  String.raw`(?:you|your|it)\b|how (?:much|tall|big|large|wide|long) (?:is|are)\b`,
);

/** A general fact that the owner wants to pass on: "Tell Marcus how long a mortgage usually takes" */
const GENERAL_FACT =
  /\b(?:(?:how (?:long|much|many|often)|what|which|whether)\b[^.?!\n]*\b(?:usually|normally|typically|currently|takes?|costs?|lasts?)|difference between)\b[^.?!\n]*/i;

const isGeneral = (question: string): boolean => {
  // Drops what follows the question: "How often should I change synthetic oil, Hannah asks about her car"
  const ownPart = /^(?:\S+ ){4,}?\S+(?=, )/.exec(question)?.[0] ?? question;
  return !HERE.test(ownPart.replace(I_SHOULD, '')) && !STATE.test(question);
};

/** Whether a task needs facts from the web, rather than from the shop's records or the AI's own knowledge. */
export function asksOutside(ask: string): boolean {
  if (ASKED.test(ask)) return true;
  if (isOwn(ask)) return false;
  if (OUTSIDE.test(ask)) return true;
  const sentences = ask.split(/(?<=[.?!])\s+|\n+|:\s+(?=[^.!?\n]*\?)/);
  if (
    sentences.some(
      (sentence) => MENTIONED.test(sentence) && (NEEDED.test(sentence) || !WRITING.test(sentence)),
    )
  )
    return true;
  const fact = GENERAL_FACT.exec(ask)?.[0];
  if (fact && !/\bthe (?!difference)/i.test(fact) && isGeneral(fact)) return true;
  const toAnswer = TO_ANSWER.test(ask);
  return sentences
    .filter((sentence) => !WRITING.test(sentence) && !(toAnswer && OF_THE_SHOP.test(sentence)))
    .some(
      (sentence) =>
        ELSEWHERE.test(sentence) ||
        OTHERS_DO.test(sentence) ||
        (CHECK.test(sentence) && OUT_THERE.test(sentence)) ||
        (QUESTION.test(sentence) && (OUT_THERE.test(sentence) || isGeneral(sentence))),
    );
}
