/** By what stands around a word it is told whether it is somebody, a place or a make. */

/** A place stands after these, hardly ever somebody. */
export const PLACE_AFTER = /(?:^|[\s(])(?:in|near|(?:city|town|county|state) of|en|em) $/i;
/** A make stands after these. */
export const MAKE_AFTER =
  /(?:^|\s)(?:around|on|against|vs\.?|versus|an?|compare(?: the)?|à|nach|w|sur|auf) $/i;
export const FOR = /(?:^|\s)(?:for|from|für|von|para|pour|per|voor|dla) $/i;
/** "What's the going rate for Interior Painting?" */
export const PRICED = /\b(?:charg(?:es?|ing)|costs?|fees?|prices?|rates?) for $/i;
/** "the Mikolajczak kitchen" */
export const WORKED_ON =
  /^ (?:account|bath(?:room)?|birthday|brothers?|boys|cake|couple|deck|estimate|fence|family|girls|home|house|invoice|job|kids|kitchen|listing|order|party|porch|portraits?|project|property|quote|roof|shoot|sisters?|twins|wedding)\b/i;
/** "418 Juniper St, Asheville" */
export const AFTER_ADDRESS = /\x01,? $/;
/** "Buncombe County", "Meadowbrook Elementary" */
export const PUBLIC =
  /^(?: \p{Lu}\p{Ll}+)? (?:County|Elementary|(?:High|Middle|Primary) School|School District|University|College|Hospital|Airport|Museum|Festival|Theat(?:er|re)|Stadium|Arena|Invitational|Marathon|Expo|(?:[Ff]lea|[Ff]armers['’]?) [Mm]arket|[Cc]ity [Hh]all|[Tt]own [Hh]all|Convention Center|Botanical Gardens?)\b/u;
export const LANDSCAPE =
  /^(?:Beach|City|Creek|Falls|Forest|Grove|Harbor|Heights|Hills?|Hole|Island|Lakes?|Park|Point|Ridge|Rock|Springs?|Valley|Village)$/;
/** "Asheville, NC" */
export const IN_STATE =
  /^(?: \p{Lu}\p{Ll}+)?,? (?:A[KLRZ]|C[AOT]|D[CE]|FL|GA|HI|I[ADLN]|K[SY]|LA|M[ADEINOST]|N[CDEHJMVY]|O[HKR]|PA|RI|S[CD]|T[NX]|UT|V[AT]|W[AIVY])\b/u;
export const TITLE =
  /(?:^|\s)(?:mr|mrs|ms|miss|dr|prof|rev|coach|uncle|aunt|auntie|grandma|grandpa|nana|client|customer|buyer|seller|tenant|(?:owner|contact|name)(?: is)?|called|named|husband|wife|son|daughter|sister|neighbou?r|friend|mann|sohn|tochter|bruder|schwester|mutter|vater|opa|oma|onkel|tante|hij[ao]|marido|mujer|esposa|mari|femme|fils|fille|herrn?|frau|familie|fam|kund(?:e|in)|se[ñn]ora?|sra?|doña|mme|mlle|madame|monsieur|signora?|dona|pani?)[.:]? $/i;
/** "mrs peacock", "frau sommer", not "meine frau" or "a mr and mrs sign": the next word is a name, whatever else it means. */
export const MRS =
  /(?:^|\s)(?:(?<!\ban? mr (?:and|&) )mrs?|herrn?|(?<!(?:^|\s)(?:(?:[dms]|ihr|kein)?eine[rn]?|ihre[rn]?|die|der|jede[rn]?) )frau|familie|mme|madame|monsieur|mevrouw|meneer|signora?|se[ñn]ora?|sra)\.? $/i;
export const DOES =
  /^(?:['’]s|s['’])? (?:and \p{L}+ )?(?:(?:is|are|was|were) (?:also |now |still )?(?:asking|wondering|planning|looking|thinking|hoping|waiting)|(?:(?:has|had|just|also|still|already) )?(?:wants?|wanted|needs?|asks?|asked|says?|said|thinks|wonders|hopes|plans|loves|likes|booked|broke|brings|brought|called|came|comes|complains|complained|dropped|emailed|gave|hired|keeps|left|lives|lost|moved|texted|told|took|went|wrote|owes?|ordered|phoned|rang|returned|bought|paid|sent|would like|fragt|will|möchte|pregunta|quiere|veut|demande|vuole|chiede|quer|perguntou|wil|vraagt))(?!\p{L})/iu;
/** "olive from number 9 wants", "jack next door asked" */
export const DOES_FROM_THERE = new RegExp(
  String.raw`^ (?:from|at|next|across|down|opposite|over)(?: [\p{L}\d]+){1,3}?${DOES.source.slice(1)}`,
  'iu',
);
/** "Mark is selling his", "Lily has twins", "rose her boiler", "poppy whats good for her curls" */
export const IS =
  /^ (?:is|was|has|had|got|gets|will|can|does|did|(?:is|was|has|had|wo|ca|does|did)n['’]?t|\p{Ll}{3,}ed|(?:and )?(?:her|his)|and (?:their|my)|(?:whats?|which|how|where|when)\b[^.?!\n]* (?:s?he|hers?|his|him))\b/u;
/** "does a rose need feeding", "can an oak table stay out" */
export const ANY_ONE = /\b(?:can|does|is|should|will|would) an? $/i;
/** "Ship a mug to grace", "deliver to jack on Saturday" */
export const SENT_TO = /\b(?:deliver|mail|post|send|ship)(?:ing|s)?(?: [\p{L}\d]+){0,5} to $/iu;
export const AFTER_SENT_TO = /^(?:[,.?!\n]|$| (?:and|at|before|by|for|from|in|next|on|this)\b)/;
/** "What should I charge April?" */
export const ADDRESSED = /(?:^|\s)(?:ask|charge|email|invoice|remind|repl(?:y|ies) to|tell|text|thank) $/i;
export const AND = /^(?:and|und|et|y|e|i)$/;
export const ARTICLE = /(?:^|[\s'’])(?:l[ae]s?|el|los) $/i;
/** "Summer's mom", "June to her brother" */
export const KIN =
  /^(?: (?:to|and|with) (?:her|his|their)\b|['’]s (?:(?:ex-?)?(?:husband|wife)|boyfriend|brother|cat|dad|daughter|dog|father|fianc[ée]e?|friend|girlfriend|kids?|mom|mother|mum|parents|partner|sister|son|bathroom|cake|car|deck|fence|garden|house(?! pric)|kitchen|order|porch|portrait|quote|roof|wedding|yard)\b)/;
export const OWNS = /^(?:['’]s|s?['’])(?=[\s.,!?]|$)/;
/** "What does Rheem charge for a heater": whoever charges is no customer. */
export const COSTS =
  /^[^.?!,\n'’]{0,40}\b(?:costs?|charges?|charging|cheaper|better than|worth (?:it|the|buying)|requires?|offers?|allows?|ships?|sells?|delivers?|supports?|works? with|compared|per (?:month|year))\b/i;
export const BEFORE_COSTS = /\b(?:does|do|did|is|are|will|if) (?:the )?$/i;
/** "Which is better, Square or Clover?" */
export const COMPARED = /\b(?:what do|which|compare)\b[^.?!\n]*(?:,| and| or| &| vs\.?) $/i;
export const ASKS_WHICH = /\b(?:compare|which|better|cheaper|difference)\b/i;
/** "ShipStation", not "McAllister" or "DeShawn". */
export const JOINED = /^\p{Lu}\p{Ll}{3,}\p{Lu}\p{Ll}/u;
/** "Harlan Roofing", where companies are asked about. */
export const FIRMS =
  /\b(?:[Cc]ompan(?:y|ies)|[Cc]ompetitors?|[Rr]ivals?|[Ss]uppliers?)\b|\b(?:[Rr]esearch|[Ll]ook up|[Rr]eviews of) \p{Lu}/u;
export const FIRM =
  /^(?: (?:and|&) \p{Lu}\p{L}+)? (?:Roofing|Plumbing|Heating|Painting|Landscaping|Cleaning|Flooring|Fencing|Moving|Printing|Marketing|Consulting|Electric|Builders|Construction|Homes|Realty|Properties|Studios?|Designs?|Prints?|Shop|Store|Bakery|Candles?|Pottery|Group|Agency|Partners|Services|Supply|Lumber|Hardware|Dental|Dentistry|Clinic|Medical|Insurance|Financial|Fitness|Gym|Yoga|Salon|Spa|Caf[eé]|Coffee|Grill|Pizza|Foods?|Farms?|Motors|Auto|Travel|Hotel|Academy|Media|Software|Logistics|Roasters|Brewing|Brewery|Boats|Boutique|Law|Legal|Capital|Holdings|Industries|Manufacturing|Energy|Solar|Security|Tech|Technologies|Trucking|Transport|Furniture|Jewelry|Apparel|Winery|Nursery|Solutions|Systems|Inc|LLC|Ltd|GmbH|Co|Company|Bros|Brothers|(?:and|&) (?:Sons?|Co))\b/u;
export const SENTENCE = /(?:^|(?<!\b\p{L})[.!?:¿¡]\s*|[\n"“]\s*|[-*•]\s)$/u;
/** "Beatrix van den Berg" */
export const BETWEEN_NAMES = /^(?:v[ao]n|de[nrl]?|d[aiou]s?|l[ae]|el|al|bin|bint|ben|zu|ter|y|e|mc|mac|st)$/i;
/** In small letters any other word after a first name may be the last name. */
export const AFTER_NAME =
  /^(?:for|to|in|on|at|by|is|was|has|had|and|or|who|about|from|with|the|an?|his|her|their|my|our|as|if|that|th[ie]s|when|whats?|which|where|why|how|costs?|cheaper|better|so|but|again|wants?|needs?|asks?|asked|says?|said|owes?|can|will|get|gets|got|per|of|does|did|be|it|i|we|you|back|\d.*)$/i;
