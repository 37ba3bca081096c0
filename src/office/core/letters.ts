/** What customers get: how letters begin and end, in the languages that owners write to them in, and the usual papers. */

const GREETING =
  /^[ \t>*_"“]*(?:dear|hi|hello|hey|good (?:morning|afternoon|evening)|hola|estimad[oa]s?|buen[oa]s (?:días|tardes)|bonjour|ch(?:er|ère)|liebe[rs]?|hallo|guten tag|sehr geehrte[rs]?|ciao|olá)(?![\p{L}-])(?:[ \t]+(\p{L}[^\n,:;!?]{0,40}))?[ \t*_]*(?:[,:;!]|$)/imu;
const SUBJECT = /^[ \t>*_]*(?:subject(?: line)?|betreff|asunto|objet)[ \t*_]*:[ \t*_]*(\S.*)$/im;
const SIGN_OFF =
  /^[ \t>*_]*(?:(?:warm|kind|best|many|with|all the)(?: [a-z]+){0,3}|warmly|best|regards|sincerely|respectfully|yours(?: [a-z]+)?|thanks(?: again| so much)?|thank you|cheers|take care|(?:lots of |much )?love|hugs|xo(?:xo)?|(?:talk|see you) soon|(?:\p{L}+ ){0,3}gr(?:üße?n?|uß)(?: aus \p{L}+)?|(?:un )?(?:\p{L}+ )?saludos?(?: \p{L}+)?|un abrazo|atentamente|(?:bien )?cordialement)[ \t]*[,!.]?[ \t*_]*$/iu;
const OWN_SIGN_OFF = /(?:^|\n)[ \t>*_]*\p{Lu}[\p{L}'’-]*(?: [\p{L}'’-]+){0,6},[ \t*_]*\n([^]+)$/u;
const SENTENCE = /[!?]$|[a-z]{3,}\.$/i;

export const firstLine = (block: string): string => block.split('\n', 1)[0]!;

export const beginsLetter = (block: string): boolean =>
  SUBJECT.test(firstLine(block)) || GREETING.test(firstLine(block));

/** Whether a letter ends in this paragraph: "Thanks!" in its middle has a sentence after it, and no name. */
export function isSigned(block: string, next = ''): boolean {
  const lines = `${block}\n${next}`.split('\n').filter((line) => line.trim());
  const own = block.split('\n').filter((line) => line.trim()).length;
  return lines.some((line, i) => {
    if (i >= own || !SIGN_OFF.test(line)) return false;
    const name = (lines[i + 1] ?? '').replace(/\b(?:inc|ltd|corp)\.\s*$/i, '').trim();
    return name.length <= 60 && (/^p\.? ?s\b/i.test(name) || !SENTENCE.test(name));
  });
}

/** "Walt Brubaker", below it perhaps his business: so letters end that have no "Best regards". */
export const isName = (block: string): boolean =>
  /^(?:[ \t*_]*\p{Lu}[^\n.!?:,]{1,40}(?:\n|$)){1,3}\s*$/u.test(block);

/** "Sweetly," or "Thank you for baking with us," with a name alone below it. An address may look like that, too. */
export const isSignedOwnWay = (block: string): boolean =>
  !beginsLetter(block) && isName(OWN_SIGN_OFF.exec(block)?.[1] ?? '');

const PAPER = /^\W*[^\n]{0,40}\b(?:estimate|quote|quotation|invoice|proposal|receipt)\b[^\n]{0,40}(?:\n|$)/i;
export const isPaper = (work: string): boolean => PAPER.test(work) || beginsPaper(work);

/** "# Estimate", "INVOICE #12", "**Proposal for Ann**": its title, no sentence about one, nor "Get a free quote" or "Quote 2". */
const PAPER_TITLE = new RegExp(
  `^(?:#{1,6} |\\*\\*)?(?:(?!(?:an?|ask|book|free|get|need|our|request|the|want|your)\\b)[\\p{L}\\d&'’-]+ ){0,3}(?:${[
    'estimate|quote|quotation|invoice|proposal|receipt|bid|(?:change|purchase|work) order|agreement|contract',
    'angebot|kostenvoranschlag|rechnung|presupuesto|cotización|factura|devis|facture',
  ].join('|')})(?![\\p{L}\\d]| of the\\b| [1-9](?!\\d))[^\\n.!?]{0,60}(?<![:,])$`,
  'iu',
);
export const beginsPaper = (block: string): boolean => PAPER_TITLE.test(firstLine(block).trimEnd());

export const greets = (text: string): boolean => GREETING.test(text);
/** Anything else, such as a price check, may be for the owner. */
export const isForCustomer = (work: string): boolean => greets(work) || PAPER.test(work);

const WRITE =
  'write|draft|create|make|prepare|turn|give me|schreib\\p{L}*|erstell\\p{L}*|escrib\\p{L}*|redacta|écri\\p{L}*|rédige\\p{L}*|scriv\\p{L}*|escrev\\p{L}*';
const PUBLISHED =
  'ads?|adverts?|announcements?|articles?|artikel|artículos?|anuncios?|anzeigen?|annonces?|beitrag|beiträge|bios?|blogs?|blogbeitrag|brochures?|captions?|(?:product |listing )?descriptions?|beschreibung(?:en)?|descripci(?:ón|ones)|flyers?|(?:about(?: us)?|home|landing) ?pages?|listings?|newsletters?|posts?|posters?|press releases?|publicaci(?:ón|ones)|publications?|tweets?|volantes?|web ?(?:page|site) (?:copy|text)';
const FOR_PUBLIC = new RegExp(
  `(?<!\\p{L})(?:${WRITE}) (?:(?!(?:about|analysis|comparison|competitors?|from|ideas|list|on|overview|report|summary|table|that|prices?|what|which)\\b)[^\\s.?!]+ ){0,8}(?:[^\\s.?!]+-)?(?:${PUBLISHED})(?!\\p{L})`,
  'iu',
);
const WITH_SOURCES = /\b(?:sources?|cite|citations?|footnotes?|references)\b|quellen|fuentes/i;
/** What is written for everybody to read names no sources, unless that was asked for. */
export const isPublished = (task: string): boolean => FOR_PUBLIC.test(task) && !WITH_SOURCES.test(task);

/** What a message to somebody is called: by its subject, else by whom it greets. Nothing when it is none. */
export function letterName(work: string): string {
  const [subject] = SUBJECT.exec(work)?.slice(1) ?? [];
  if (subject) return subject.replace(/[*_\s]+$/, '');
  const greeting = GREETING.exec(work);
  // "Hi there" and "Hello all" name nobody.
  const to = /^\p{Lu}.*\S/u.exec(greeting?.[1] ?? '')?.[0];
  return to ? `Message to ${to}` : greeting ? 'Message' : '';
}
