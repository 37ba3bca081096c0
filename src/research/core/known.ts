/** Shops, makes, services, characters, days and places that may be asked about, though people or nobody at all are called so. */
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

/** Makes and programs that come up in any talk of the day's work: naming one is no question to the web. */
const MAKES = `
olaplex|redken|wella|schwarzkopf|paul mitchell|aveda|k[ée]rastase|moroccanoil|opi|dermalogica|botox|dysport|juv[ée]derm|hydrafacial|fresha|vagaro|booksy|glossgenius|mindbody|joico|pravana|groupon|marmalead|erank|hatchbox
zinsser|kilz|quikrete|graco|hardieplank|romex|pex|durock|schluter|matterport|docusign|dotloop|airdna|homelight|opendoor|offerpad|trulia|kvcore|realtor\\.com
shipstation|easypost|sendle|evri|dpd|gls|pirate ?ship|faire|thredup|depop|poshmark|mercari|vinted|whatnot|adwords|webflow|semrush|ahrefs|clickup|monday\\.com|airtable|zapier|hotjar|turbotax|freshbooks|adp|doordash|uber ?eats|uber|lyft|grubhub|instacart|roomba|nespresso|keurig
vaillant|viessmann|worcester bosch|baxi|daikin|grohe|k[äa]rcher|henry hoovers?|dulux|andis(?= blades?| clippers?)|wahl(?= clippers?| trimmers?)|rofco|kitchenaid|kenwood|shimano|sram|fujifilm|leica|janome|bernina|epson|lightroom
louis vuitton|(?:yves )?saint laurent|martha stewart|(?:gibson )?les paul|mercedes(?:-benz| sprinters?)|herman miller|le creuset|taj mahal quartzite|carrara marble|bernese mountain dogs?|smeg|de['’]longhi
`;

const CALENDAR =
  'summer|autumn|winter|season|january|february|april|june|july|august|september|october|november|december|monday|tuesday|wednesday|thursday|friday|saturday|sunday|english|spanish|german|french|italian|chinese|american|european|british|canadian|mexican';

/** "Belgian chocolate", "Moroccan tiles". Left out are those that people are called, such as Roman and Welsh. */
const ORIGINS = `
asian|african|arabic|australian|austrian|belgian|brazilian|bulgarian|chilean|colombian|croatian|cuban|czech|danish(?= butter| design| furniture| oil| pastr(?:y|ies))|dutch|egyptian|ethiopian|filipino|finnish|greek|hungarian|icelandic|indian|indonesian|iranian|irish(?= coffee| dance| linen| pubs?| setters?| whiskey| wool)|japanese|kenyan|korean|lebanese|mediterranean|moroccan|nepalese|nigerian|nordic|norwegian|persian|peruvian|polish|portuguese|romanian|russian|scandinavian|scottish|siberian|sicilian|swedish|swiss|syrian|taiwanese|thai(?= massages?| food| restaurants?| curr(?:y|ies)| silk)|tibetan|tunisian|turkish|tuscan|ukrainian|venetian|vietnamese|victorian|edwardian
`;

/** What is called like somebody and is a tree, a dog, a cake or a chair. */
const THINGS = `
douglas fir|norway (?:maple|spruce)|leyland cypress|bermuda grass|st\\. augustine grass|madagascar vanilla|rose gold
jack russells|(?<=\\ban? )jack russell|(?:jack russell|boston|yorkshire) terriers?|king charles(?: cavalier)? spaniels?|cavalier king charles|shih[ -]tzus?|lhasa apsos?|st\\. bernards?|great danes?|cocker spaniels?|bichon fris[ée]s?|bengal cats?|maine coons?
victoria sponges?|bakewell tarts?|earl grey|granny smith apples?|caesar salads?|eggs benedict
allen keys?|phillips (?:head|screws?|screwdrivers?)|murphy beds?|windsor chairs?|chesterfield sofas?|tiffany lamps?|harris tweed|peter pan collars?|jersey fabric|(?:art|craft) fairs?|george foreman grills?|(?<=\\bquanto )costa
`;

const PLACES = `
usa?|u\\.s\\.|uk|eu|america|europe|asia|canada|mexico|méxico|brazil|quebec|ontario|alberta|british columbia|england|scotland|ireland|wales|germany|deutschland|alemania|allemagne|japón|francia|frankreich|italien|italie|spanien|espagne|suisse|belgique|niederlande|polen|france|spain|españa|italy|italia|portugal|netherlands|belgium|austria|österreich|switzerland|schweiz|sweden|norway|denmark|finland|poland|polska|greece|turkey|india|china|japan|korea|vietnam|australia|new zealand|south africa
alabama|alaska|arizona|arkansas|california|colorado|connecticut|delaware|florida|hawaii|idaho|illinois|indiana|iowa|kansas|kentucky|louisiana|maine|maryland|massachusetts|michigan|minnesota|mississippi|missouri|montana|nebraska|nevada|new (?:hampshire|jersey|mexico|york|orleans)|(?:north|south) (?:carolina|dakota)|ohio|oklahoma|oregon|pennsylvania|rhode island|tennessee|texas|utah|vermont|(?:west )?virginia|wisconsin|wyoming
los angeles|las vegas|san (?:antonio|diego|francisco|jose)|st\\. (?:paul|louis)|chicago|seattle|boston|miami|atlanta|denver|dallas|houston|phoenix|philadelphia|portland|detroit|minneapolis|nashville|columbus|cleveland|cincinnati|pittsburgh|baltimore|tampa(?: bay)?|orlando|sacramento|london|manchester|leeds|berlin|hamburg|munich|münchen|köln|wien|zürich|paris|lyon|marseille|madrid|barcelona|sevilla|lisboa|porto|milano|roma|rome|amsterdam|toronto|vancouver|montreal|sydney|melbourne
akron|albuquerque|anaheim|anchorage|baton rouge|boise|buffalo|colorado springs|corpus christi|des moines|el paso|fort worth|fresno|honolulu|indianapolis|kansas city|knoxville|long beach|louisville|memphis|milwaukee|oakland|oklahoma city|omaha|plano|raleigh|reno|riverside|salt lake city|scottsdale|spokane|tucson|tulsa|wichita
`;

/** Where parcels go. Cities that many people are called after are left out. */
const CITIES = `
ottawa|calgary|edmonton|winnipeg|québec|saskatoon|duluth|fargo|sioux falls|green bay|grand rapids|ann arbor|toledo|chattanooga|jacksonville|tallahassee|fort (?:collins|lauderdale|wayne)|little rock|lubbock|amarillo|provo|tacoma|santa (?:ana|barbara|clara|cruz|fe|maria|monica|rosa)|manhattan|the bronx|newark|jersey city|syracuse|albany|mexico city|guadalajara|monterrey
glasgow|edinburgh|liverpool|birmingham|bristol|cardiff|belfast|dublin|frankfurt|stuttgart|düsseldorf|leipzig|dresden|bremen|nürnberg|vienna|salzburg|graz|zurich|basel|gen(?:è|e)ve|geneva|cologne|brussels|bruxelles|antwerp(?:en)?|rotterdam|utrecht|eindhoven|den haag|the hague|copenhagen|stockholm|gothenburg|oslo|helsinki|warsaw|warszawa|krak(?:ó|o)w|prague|budapest|athens|istanbul|lisbon|bilbao|m(?:á|a)laga|napoli|naples|torino|turin|bologna|venice|toulouse|bordeaux|nantes|strasbourg
brisbane|perth|auckland|cape town|johannesburg|tokyo|osaka|kyoto|seoul|singapore|hong kong|taipei|bangkok|manila|jakarta|mumbai|delhi|dubai|tel aviv|cairo|nairobi|bonn|kiel|dortmund|hannover|mainz|augsburg|freiburg|karlsruhe|mannheim|innsbruck|linz|s(?:ã|a)o paulo|rio de janeiro|buenos aires|bogot(?:á|a)
tunisia|morocco|algeria|egypt|ghana|nigeria|ethiopia|tanzania|uganda|lebanon|pakistan|bangladesh|sri lanka|nepal|indonesia|malaysia|thailand|philippines|taiwan|cambodia|argentina|chile|peru|colombia|ecuador|bolivia|guatemala|honduras|costa rica|dominican republic|romania|bulgaria|hungary|czech republic|slovakia|slovenia|croatia|serbia|ukraine|estonia|latvia|lithuania|iceland|finland
`;

const any = (lines: string) => lines.trim().replaceAll('\n', '|');
const whole = (some: string, flags: string) =>
  new RegExp(`(?<![\\p{L}\\d])(?:${some})(?![\\p{L}\\d])`, flags);

export const KNOWN = whole(
  [NAMED, MAKES, CALENDAR, ORIGINS, THINGS, PLACES, CITIES].map(any).join('|'),
  'giu',
);
/** "Gibson Les Paul" */
export const BEGINS_WITH_MAKE = new RegExp(`^(?:${[NAMED, MAKES].map(any).join('|')})(?![\\p{L}\\d])`, 'iu');
/** A text that names a shop, a make or a place out there. */
export const OUT_THERE = whole([NAMED, PLACES].map(any).join('|'), 'iu');

/** Words of these trades that the dictionary lacks. */
export const TRADE: ReadonlySet<string> = new Set(
  (
    'keychain keychains petg pla asa tpu diy seo ppc crm roi kpi pdf qr hvac pvc osb mdf voc sqft ft lb lbs oz kg cm km vs ok usb stl dxf svg png jpg qty usd ' +
    'eur gbp msrp sku skus gpu cpu tshirt tshirts keycap keycaps koozie koozies polaroid polaroids lightsaber lightsabers onesie onesies scifi headwear lan ' +
    'sanders balls butt flange hell knob nude panties pawn screwing sex sexy shag escort cosplay powerwash powerwashing softwash sq sqm dropshipping dropship ' +
    'whitepaper backlink backlinks cma mls reno renos adu onboarding wifi pilates balayage ppd locs offsite haworthia babylights foilyage microblading microneedling dermaplaning pedi ' +
    'pedis blowdry browlift lashlift haircare skinfade deckover polyaspartic skimcoat minisplit minisplits heatpump heatpumps cpvc lvp lvt xeriscaping regrout ' +
    'regrouting recaulk hardscape hardscaping ev evs rrp epa osha heloc helocs firpta piti apr apy str strs llc llcs dba ein nar fsbo arv walkthrough ' +
    'walkthroughs preapproval refi homebuying coworking coliving ioss gpsr eori gtin gtins upc upcs asin asins fba fbm aov ltv roas cpm cpc ctr cac cpa ' +
    'dropshipper dropshippers plushie plushies amigurumi dtf dtg bnpl saas martech ux ui kpis aeo cms crms rfp rfps gdpr ccpa hipaa wcag deliverables llm ' +
    'infographic infographics moodboard livestream livestreams fintech crowdfunding goldendoodle goldendoodles kombucha matcha macaron macarons kettlebell ' +
    'kettlebells crossfit hiit petsitting petsitter cbd thc vape vapes vaping photobooth bbq quinceanera quinceañera rv rvs suv suvs atv ebike ebikes bluetooth ' +
    'hdmi ssd cctv esim timesheet timesheets etc pls thx im dont isnt dj djs ms mrs'
  ).split(' '),
);

/** First names that are words, too, and read as such in small letters. */
export const NAMES_BY_CAPITAL: ReadonlySet<string> = new Set(
  (
    'aurora bas beau can carter cole colt cooper dakota dirk drake floor griffin jo joke ken lance levin madison milan neal norm norman parker pit ' +
    'ram rex riley rik roos sander savanna sawyer troy vera viola montana blanca paz esperanza soledad florian malte reiner romain massimo vittoria'
  ).split(' '),
);

/** The commonest surnames that are words, too. */
export const SURNAMES: ReadonlySet<string> = new Set(
  (
    'baker ball banks barber barker bass bell berry best bishop black bond booker booth bowman branch brewer bright brooks brown burns bush butcher butler ' +
    'cannon carpenter carter cash chambers chandler chase church clay cole cook cooper crane cross curry day dean decker draper drew dyer emery farmer fields ' +
    'finch fisher fleming foreman foster fowler fox franks freeman french frost fuller gates glover goodman graves gray green griffin grove gross hale hall harden ' +
    'hardy harper head heath herring hill holland hood horn hunt hunter jordan justice key king knight lamb lane law little long love lowry marsh marshall mason mercer ' +
    'merchant miles miller mills minor moody moon moore morse moss nash noble norman page palmer park parker parks peck pierce pitt pope porter potter powers price quick ' +
    'reed rice rich riley rivers rose rush savage sawyer sellers sharp shaw shepherd shields short singer skinner small snow sparks spears spencer steel stern steward ' +
    'stokes stone strong summers swain sweet swift tanner taylor turner tyler vance wade walker wall walls ward ware waters watts weaver weeks wells west wheeler white ' +
    'wilder winter winters wise wolf wood woods workman wright york young'
  ).split(' '),
);
