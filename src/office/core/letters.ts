/**
 * Recognizes letters, papers such as invoices, and published texts, in the languages in which owners write to
 * customers.
 */

const GREETING =
  /^[ \t>*_"“]*(?:dear|hi|hello|hey|good (?:morning|afternoon|evening)|hola|estimad[oa]s?|buen[oa]s (?:días|tardes)|bonjour|ch(?:er|ère)|liebe[rs]?|hallo|guten tag|sehr geehrte[rs]?|ciao|olá)(?![\p{L}-])(?:[ \t]+(\p{L}[^\n,:;!?]{0,40}))?[ \t*_]*(?:[,:;!]|$)/imu;
const SUBJECT =
  /^[ \t>*_]*(?:subject(?: line)?|betreff|asunto|objet|ämne|ärende|assunto|oggetto|onderwerp)[ \t*_]*:[ \t*_]*(\S.*)$/im;
const PAPERS =
  'estimate|quote|quotation|invoice|proposal|receipt|angebot|kostenvoranschlag|rechnung|presupuesto|factura|devis|facture';
/** Titles like "INVOICE #1042", "Corrected estimate" or "Quote for Ann". */
const PAPER_TITLE = `(?:\\S+ ){0,2}(?:${PAPERS})(?: (?:for|#)[^\\n.!?:]*)?[ \\t*]*(?:\\n|$)`;
const TITLES_PAPER = new RegExp(`^(?:#{1,6} |\\*\\*)?${PAPER_TITLE}`, 'i');
export const titlesPaper = (line: string): boolean => TITLES_PAPER.test(line);
/** Titles like "Estimate 118" and "Angebot für Ann", but not "Get a quote today" or "This estimate is valid in May." */
const NAMES_PAPER = new RegExp(`^\\W*(?:(?!an? )\\S+ ){0,2}(?:${PAPERS})\\b(?!.*[.!?]\\W*$)`, 'i');
export const namesPaper = (line: string): boolean => NAMES_PAPER.test(line);
/**
 * Matches a text that is a paper or contains one. Its first line names a paper, or a later heading does, such as
 * "## Corrected estimate" below a list of problems.
 */
const PAPER = new RegExp(
  `^\\W*[^\\n]{0,40}\\b(?:${PAPERS})\\b[^\\n]{0,40}(?:\\n|$)|\\n(?:#{1,6} |\\*\\*)${PAPER_TITLE}`,
  'i',
);
export const isPaper = (work: string): boolean => PAPER.test(work);

const WRITE =
  '(?:re)?write|draft|create|make|prepare|turn|give me|schreib\\p{L}*|erstell\\p{L}*|escrib\\p{L}*|redacta|écri\\p{L}*|rédige\\p{L}*|scriv\\p{L}*|escrev\\p{L}*';
const PUBLISHED =
  'ads?|adverts?|announcements?|articles?|artikel|artículos?|anuncios?|anzeigen?|annonces?|beitrag|beiträge|bios?|blogs?|blogbeitrag|brochures?|captions?|(?:product |listing )?descriptions?|beschreibung(?:en)?|descripci(?:ón|ones)|flyers?|(?:about(?: us)?|home|landing) ?pages?|listings?|newsletters?|posts?|posters?|press releases?|publicaci(?:ón|ones)|publications?|tweets?|volantes?|web ?(?:page|site) (?:copy|text)';
const FOR_PUBLIC = new RegExp(
  `(?<!\\p{L})(?:${WRITE}) (?:(?!(?:about|analysis|comparison|competitors?|from|ideas|list|on|overview|report|summary|table|that|prices?|what|which)\\b)[^\\s.?!]+ ){0,8}(?:[^\\s.?!]+-)?(?:${PUBLISHED})(?!\\p{L})`,
  'iu',
);
const WITH_SOURCES = /\b(?:sources?|cite|citations?|footnotes?|references)\b|quellen|fuentes/i;
export const isPublished = (task: string): boolean => FOR_PUBLIC.test(task) && !WITH_SOURCES.test(task);

/**
 * Whether somebody other than the owner will read a text: a letter, a paper such as an invoice, or something
 * published.
 */
export const goesOut = (task: string, work: string): boolean =>
  isPublished(task) || [GREETING, SUBJECT, PAPER].some((sign) => sign.test(work));

/**
 * A name for a letter: its subject, or else "Message to" and the person it greets. Returns '' if the text isn't
 * a letter.
 */
export function letterName(work: string): string {
  const [subject] = SUBJECT.exec(work)?.slice(1) ?? [];
  if (subject) return subject.replace(/[*_\s]+$/, '');
  const greeting = GREETING.exec(work);
  // "Hi there" and "Hello all" name nobody.
  const to = /^\p{Lu}.*\S/u.exec(greeting?.[1] ?? '')?.[0];
  return to ? `Message to ${to}` : greeting ? 'Message' : '';
}
