const words = (...some: string[]) => new RegExp(String.raw`(?<!\p{L})(?:${some.join('|')})`, 'iu');

/** Words that show that a task needs the shop's own numbers. */
const NUMBERS = words(
  String.raw`pric(?:es?|ed|ing|ey)\b|cheap|expensive|(?:under|over)?charg(?:e|ing)\b|costs?\b|profit|margins?\b|earn|revenue|income\b|worth (?:it|making|selling|keeping)|afford`,
  String.raw`discounts?\b|wholesale|bundles?\b|quotes?\b|quotation|estimate\b|how much\b|on sale\b|\d ?% (?:off|sale)\b|fees?\b|bulk\b`,
  String.raw`what (?:should|shd|do|can|could) (?:i|we) (?:ask|take|want|get) for\b|(?:is|are) (?:it|that|this|they|these) worth\b|how many (?:orders|sales|did we|have we|do we)\b`,
  String.raw`sell(?:s|ing)?\b(?! (?:point|text))|sold\b|best[ -]?sell|sales\b|slow(?:est)? (?:movers?|sellers?|products?|items?)|most popular`,
  String.raw`(?:in|out of|low) (?:on )?stock\b|stock (?:up|list|level)|inventory|restock|reorder|run(?:s|ning)? (?:out|low)|shopping list|supplies\b`,
  String.raw`filaments?\b|spools?\b|PLA\b|PETG\b|TPU\b|ASA\b|resin\b|which (?:color|colour|material|printer)|(?:our|my|the) printers?\b|print (?:batch|queue|list|plan|schedule|next|first|this week|today|tomorrow)|production|batch\b`,
  String.raw`(?:which|what|all) (?:of (?:my|our) )?(?:products?|items?|pieces?|designs?)\b|(?:my|our|the) (?:shop|store|business)(?: is)? (?:doing|going)|how(?: i|['’])s (?:my|our|the) (?:shop|store|business)|(?:last|this) (?:month|quarter|year) compare`,
  String.raw`preis|ums[aä]tz|einnahmen\b|gewinn|verdien|kostet|kosten\b|gebühr|lohnt|wie ?viele?\b|lager|bestand\b|vorr[aä]t|nachbestell|verk[aä]uf|rabatt|angebot`,
  // Spanish, French, Italian, Portuguese
  'precio|ganancia|cuesta|vend[eu]|descuento|prix|bénéfice|coûte|ventes?|remise|stock|prezz|guadagn|scont|preço|lucro|desconto',
);

/**
 * Whether the numbers of My shop are sent to the AI with this task. They aren't sent with every task, because they
 * cost tokens each time.
 */
export const asksShop = (task: string): boolean => NUMBERS.test(task);
