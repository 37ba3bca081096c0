/**
 * Shops, brands, services, characters and holidays. A question that mentions one is probably about facts from the
 * web.
 */
const NAMED = `
etsy|ebay|amazon|walmart|costco|ikea|target|best buy|home depot|lowe['’]?s|menards|ace hardware|wayfair|aliexpress|alibaba|temu|shein|tiktok(?: shop)?|facebook(?: marketplace)?|instagram|pinterest|youtube|linkedin|reddit|whatsapp|snapchat|twitter|craigslist|trader joe['’]?s|sam['’]s club|kohl['’]?s|macy['’]?s|joann|michaels|hobby lobby|tractor supply|harbor freight|wendy['’]?s|mcdonald['’]?s|starbucks|betty crocker
ups|usps|fedex|dhl|hermes|royal mail|canada post|google(?: ads| maps| business)?|microsoft|apple|iphone|ipad|android|windows|excel|quickbooks|xero|paypal|stripe|venmo|zelle|klarna|shopify|woocommerce|squarespace|wix|wordpress|godaddy|mailchimp|klaviyo|hubspot|salesforce|canva|figma|adobe|photoshop|pantone|zoom|slack|trello|asana|notion|calendly|hootsuite|fiverr|upwork|yelp|trustpilot|angi|thumbtack|houzz|nextdoor|chatgpt|openai|gemini
zillow|redfin|airbnb|vrbo|keller williams|coldwell banker|century 21|fannie mae|freddie mac|wells fargo|charles schwab|jp ?morgan|hilton|marriott|fha|hud
sherwin[ -]williams|benjamin moore|behr|valspar|farrow (?:&|and) ball|rust-?oleum|trex|timbertech|james hardie|owens corning|gaf|kohler|moen|delta faucets?|dewalt|makita|milwaukee tools?|bosch|ryobi|festool|stihl|husqvarna|black (?:&|and) decker|john deere|kubota|caterpillar|bobcat|ford|toyota|tesla|honda|harley[ -]davidson|dyson(?: airwrap)?|miele|whirlpool|samsung|sony|canon|nikon|gopro|lego|playmobil
bambu(?: lab)?|prusa|creality|ender|anycubic|elegoo|polymaker|esun|sunlu|prusament|cura|orcaslicer|prusaslicer|printables|thingiverse|makerworld|thangs|cults|cricut|silhouette|glowforge
labubu|pok[ée]mon|pikachu|minecraft|roblox|fortnite|barbie|disney|marvel|star wars|baby yoda|grogu|mandalorian|harry potter|hello kitty|kuromi|super mario|nintendo|xbox|playstation|taylor swift|squishmallows?|stranger things|spider-?man|batman|godzilla|benchy
nike|adidas|puma|levi['’]?s|michael kors|kate spade|ralph lauren|calvin klein|tommy hilfiger|marc jacobs|gucci|prada|chanel|dr\\.? martens|patagonia|carhartt|lululemon|victoria['’]s secret|mary kay|est[ée]e lauder|yankee candle|yeti|owala|hydro flask|stanley(?= quenchers?| cups?| tumblers?| kni(?:fe|ves))
(?:valentine|mother|father|new year|president|veteran)s?['’]?s? (?:day|eve)|st\\.? patrick['’]?s(?: day)?|martin luther king(?: jr\\.?)?(?: day)?|columbus day|thanksgiving|christmas|xmas|easter|hanukkah|diwali|ramadan|halloween|black friday|cyber monday|prime day|memorial day|labor day|independence day|fourth of july|juneteenth|santa(?: claus)?(?! (?:ana|barbara|clara|cruz|fe|maria|monica|rosa)\\b)|(?<=\\b(?:march[ée]s?|d[ée]corations?|cadeaux?|sapins?|menus?) de )no[ëe]l
`;

const PLACES = `
usa?|u\\.s\\.|uk|eu|america|europe|asia|canada|mexico|méxico|brazil|quebec|ontario|alberta|british columbia|england|scotland|ireland|wales|germany|deutschland|alemania|allemagne|japón|francia|frankreich|italien|italie|spanien|espagne|suisse|belgique|niederlande|polen|france|spain|españa|italy|italia|portugal|netherlands|belgium|austria|österreich|switzerland|schweiz|sweden|norway|denmark|finland|poland|polska|greece|turkey|india|china|japan|korea|vietnam|australia|new zealand|south africa
alabama|alaska|arizona|arkansas|california|colorado|connecticut|delaware|florida|hawaii|idaho|illinois|indiana|iowa|kansas|kentucky|louisiana|maine|maryland|massachusetts|michigan|minnesota|mississippi|missouri|montana|nebraska|nevada|new (?:hampshire|jersey|mexico|york|orleans)|(?:north|south) (?:carolina|dakota)|ohio|oklahoma|oregon|pennsylvania|rhode island|tennessee|texas|utah|vermont|(?:west )?virginia|wisconsin|wyoming
los angeles|las vegas|san (?:antonio|diego|francisco|jose)|st\\. (?:paul|louis)|chicago|seattle|boston|miami|atlanta|denver|dallas|houston|phoenix|philadelphia|portland|detroit|minneapolis|nashville|columbus|cleveland|cincinnati|pittsburgh|baltimore|tampa(?: bay)?|orlando|sacramento|london|manchester|leeds|berlin|hamburg|munich|münchen|köln|wien|zürich|paris|lyon|marseille|madrid|barcelona|sevilla|lisboa|porto|milano|roma|rome|amsterdam|toronto|vancouver|montreal|sydney|melbourne
akron|albuquerque|anaheim|anchorage|baton rouge|boise|buffalo|colorado springs|corpus christi|des moines|el paso|fort worth|fresno|honolulu|indianapolis|kansas city|knoxville|long beach|louisville|memphis|milwaukee|oakland|oklahoma city|omaha|plano|raleigh|reno|riverside|salt lake city|scottsdale|spokane|tucson|tulsa|wichita
`;

/** Matches a text that mentions a well-known name or place. */
export const OUT_THERE = new RegExp(
  `(?<![\\p{L}\\d])(?:${(NAMED + PLACES).trim().replace(/\n+/g, '|')})(?![\\p{L}\\d])`,
  'iu',
);
