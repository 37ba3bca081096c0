/** What customers get: how letters begin and end, in the languages that owners write to them in, and the usual papers. */

const GREETING =
  /^[ \t>*_"“]*(?:dear|hi|hello|hey|good (?:morning|afternoon|evening)|hola|estimad[oa]s?|buen[oa]s (?:días|tardes)|bonjour|ch(?:er|ère)|liebe[rs]?|hallo|guten tag|sehr geehrte[rs]?|ciao|olá)(?![\p{L}-])(?:[ \t]+(\p{L}[^\n,:;!?]{0,40}))?[ \t*_]*(?:[,:;!]|$)/imu;
const SUBJECT = /^[ \t>*_]*(?:subject(?: line)?|betreff|asunto|objet)[ \t*_]*:[ \t*_]*(\S.*)$/im;
const PAPERS =
  'estimate|quote|quotation|invoice|proposal|receipt|angebot|kostenvoranschlag|rechnung|presupuesto|factura|devis';
/** "INVOICE #1042", "Corrected estimate", "Quote for Ann" */
const PAPER_TITLE = `(?:\\S+ ){0,2}(?:${PAPERS})(?: (?:for|#)[^\\n.!?:]*)?[ \\t*]*(?:\\n|$)`;
const TITLES_PAPER = new RegExp(`^(?:#{1,6} |\\*\\*)?${PAPER_TITLE}`, 'i');
export const titlesPaper = (line: string): boolean => TITLES_PAPER.test(line);
/** Named on the first line, or by a heading below "**Problems**". */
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

/** Whether somebody else will read it: a letter, a paper, or what everybody is to read. Most else is for the owner. */
export const goesOut = (task: string, work: string): boolean =>
  isPublished(task) || [GREETING, SUBJECT, PAPER].some((sign) => sign.test(work));

/** What a message to somebody is called: by its subject, else by whom it greets. Nothing when it is none. */
export function letterName(work: string): string {
  const [subject] = SUBJECT.exec(work)?.slice(1) ?? [];
  if (subject) return subject.replace(/[*_\s]+$/, '');
  const greeting = GREETING.exec(work);
  // "Hi there" and "Hello all" name nobody.
  const to = /^\p{Lu}.*\S/u.exec(greeting?.[1] ?? '')?.[0];
  return to ? `Message to ${to}` : greeting ? 'Message' : '';
}
