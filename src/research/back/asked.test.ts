import { expect, it, vi } from 'vitest';
import { RULES } from '../../base/core/markets.js';
import { trendQuestions } from '../../bizmgr/core/trends.js';
import { myShop } from '../../money/back/api.js';
import type { OrderSummary } from '../../money/core/book.js';
import { LIBRARY } from '../../office/core/library/index.js';
import { PRINTERS } from '../../printer/core/tables.js';
import { marketQuestions } from '../core/market.js';
import { modelQuestion, modelWords } from '../core/models.js';
import { printQuestion } from '../core/print_help.js';
import { reportQuestions, TOPICS } from '../core/report.js';
import { questionsOf } from '../core/wants.js';
import { asked } from './asked.js';

it.each([
  ["What would Mike Olson's deck cost?", "What would [name]'s deck cost?"],
  [
    "do i need a permit in columbus for rosa delgado's fence",
    "do i need a permit in columbus for [name]'s fence",
  ],
  ['what are lumber prices now, hope walker asked', 'what are lumber prices now, [name] asked'],
  ["what would grant wood's porch cost", "what would [name]'s porch cost"],
  ['April Jones wants tiles, what do they cost in April?', '[name] wants tiles, what do they cost in April?'],
  [
    'What should I charge Xiomara for the porch at 88 Birchwood Lane, Akron?',
    'What should I charge [name] for the porch at [address], Akron?',
  ],
  [
    'What does DHL charge for 2 kg? To Marta Schmidt, Hauptstraße 5, 10115 Berlin',
    'What does DHL charge for 2 kg? To [name], [address] Berlin',
  ],
  [
    'Are resin prints safe? Order 3367120984 (QX1-TYE5-VR-Ava_Rose-V5) of dragon.queen_88, ann@mail.example, 555-0192',
    'Are resin prints safe? Order [phone] ([code]) of [name], [email], [phone]',
  ],
  [
    'was kostet teppichreinigung, für herrn ostrowski am rebhang 7, zieht am 15. aus',
    'was kostet teppichreinigung, für herrn [name] [address], zieht am 15. aus',
  ],
  [
    "We tile the bath at Shirley Morgan's on 5 May. What does thinset cost?",
    "We tile the bath at [name]'s on 5 May. What does thinset cost?",
  ],
  ['Combien coûte un gâteau pour les mariés Dupont ?', 'Combien coûte un gâteau pour les [name] ?'],
  ['WHAT DOES A GATE COST? FOR MARCUS BELL', 'what does a gate cost? for [name]'],
  ['Is PEX better? Call Robert Black at 9am', 'Is PEX better? Call [name] at 9am'],
  ['Vad kostar en rullator för Anna-Karin Sjöström?', 'Vad kostar en rullator för [name]?'],
  ['Welche Farbe passt zu Petra Lehmanns Küche?', 'Welche Farbe passt zu [name] Küche?'],
  [
    'What does UPS charge to ship a mug to W6789 County Road B or 5512 Highway 61?',
    'What does UPS charge to ship a mug to [address] or [address]?',
  ],
  [
    'What does a 30 minute dog walk cost? Client: David Hughes, 5 Park View, Leeds',
    'What does a 30 minute dog walk cost? Client: [name], [address], Leeds',
  ],
  [
    'What does buttercream cost? For the cafe of Marlow and Finch',
    'What does buttercream cost? For the cafe of [name] and [name]',
  ],
  [
    'what is a perm for kim, at her house 22 willow bend? shipping to 301 quail run?',
    'what is a perm for [name], at her house [address]? shipping to [address]?',
  ],
  [
    'olive from number 9 wants a mug, what do they cost? and what does it cost to send one to grace on friday, or to paris',
    '[name] from number 9 wants a mug, what do they cost? and what does it cost to send one to [name] on friday, or to paris',
  ],
  [
    'does harry need a permit for a shed at flat 3 holly court? is 9 beech grove listed? does a rose need feeding, or an oak table oil',
    'does [name] need a permit for a shed at [address]? is [address] listed? does a rose need feeding, or an oak table oil',
  ],
  [
    'what does a lock cost? mrs peacock lost her key. poppy whats good for her curls? does ms office cost more',
    'what does a lock cost? mrs [name] lost her key. [name] whats good for her curls? does ms office cost more',
  ],
  [
    'was kostet eine markise, frau sommer fragt, meine frau auch',
    'was kostet eine markise, frau [name] fragt, meine frau auch',
  ],
  [
    'quanto costa una tenda, la signora fiore vuole il verde',
    'quanto costa una tenda, la signora [name] vuole il verde',
  ],
  ['Jack Cooper is asking what quartz costs', '[name] is asking what quartz costs'],
  [
    'marcy on ridgeview wants a gutter, lot 17 at deer hollow a septic test, what do they cost',
    '[name] on [address] wants a gutter, lot 17 at [address] a septic test, what do they cost',
  ],
  [
    'What does a 6 lb box to 1418 Larkspur Drive, Chicago cost? And to P.O. Box 118, Marfa?',
    'What does a 6 lb box to [address], Chicago cost? And to [address], Marfa?',
  ],
  ['What does a pump cost? For Lena Brown on 5th street', 'What does a pump cost? For [name] on [address]'],
  [
    'What does a fence cost on Skyline Parkway? And for the house on Deer Run?',
    'What does a fence cost on [address]? And for the house on [address]?',
  ],
  ['Was kostet ein Zaun in der Goethestr. in Kassel?', 'Was kostet ein Zaun in der [address] in Kassel?'],
  ['What does a fence cost? For Betty Ford in London', 'What does a fence cost? For [name] in London'],
  [
    "What does a fence cost near the Frost family's home at 19 Elm?",
    "What does a fence cost near the [name] family's home at [address]?",
  ],
  [
    'What does it cost to ship to Ottawa? To Jean Roy, 45 rue Saint-Paul, K1P 5K6',
    'What does it cost to ship to Ottawa? To [name], [address]',
  ],
  ['What does the Mikolajczak kitchen cost to paint?', 'What does the [name] kitchen cost to paint?'],
  // In lower case, only its place in the sentence shows that a word is a name.
  [
    'how much should jack pay? ask for jack at the merchants. what do 40 cupcakes for lily and jack cost',
    'how much should [name] pay? ask for [name] at the merchants. what do 40 cupcakes for [name] and [name] cost',
  ],
  [
    'what would amber owe in tax? what do bens parents pay? juniper is new here, what does a jack cost',
    'what would [name] owe in tax? what do [name] parents pay? [name] is new here, what does a jack cost',
  ],
  [
    'what do 350 invites cost for betty davis, 356 whispering pines? ms ostrander from larchmont avenue 29 wants 14 oak shelves',
    'what do 350 invites cost for [name], [address]? ms [name] from [address] wants 14 oak shelves',
  ],
  [
    'what is a roof for 14 heron cove, and shipping to 2907 fox run trl?',
    'what is a roof for [address], and shipping to [address]?',
  ],
  ...[
    'how to price a logo? are art prints or wooden toys in? hardwood floor refinishing price',
    'is hague blue still popular? where can i buy san marzano tomatoes by the crate',
    'what does a stall at hyde park cost, and a vaillant service? is a lincoln welder better than a miller',
    'need prices for thinset, 2 gfci outlets and a moen trim kit',
    '¿Cuál es el tipo de IVA para traducciones?',
    'Wann hat das Amtsgericht Charlottenburg geöffnet?',
    'Qual a taxa de IVA da restauração em 2027? Procura pastéis de nata e café em grão',
    'When are the ABRSM exams in Leeds? What are the HMRC deadlines?',
    "Peut-on garder l'acompte si les mariés annulent ? Recherche les dates du salon du mariage de Lyon 2027",
  ].map((question) => [question, question]),
  [
    "is 48 Dock Road, Stockport in a flood zone? i've to tell Nadia, shes 84 and had LASIK. what fits carlos's 1972 Fender",
    "is [address], Stockport in a flood zone? i've to tell [name], shes 84 and had LASIK. what fits [name]'s 1972 Fender",
  ],
  [
    'my boiler shows E18, the wall is 1.8m high. is a Rock n Play safe, and ring size M?',
    'my boiler shows E18, the wall is 1.8m high. is a Rock n Play safe, and ring size M?',
  ],
  // The subject of a question stays, even if it is capitalized like a name.
  ['Do I need a permit for a deck in Tampa Bay?', 'Do I need a permit for a deck in Tampa Bay?'],
  ['What should a Photo Booth rental cost?', 'What should a Photo Booth rental cost?'],
  ["Is a Buyer's Agent paid for Baker's home?", "Is a Buyer's Agent paid for [name]'s home?"],
  [
    "What's the going rate for Interior Painting? For Baker",
    "What's the going rate for Interior Painting? For [name]",
  ],
  [
    'What do salons charge for Balayage? Ask Dale Pruitt. What does olaplex cost?',
    'What do salons charge for Balayage? Ask [name]. What does olaplex cost?',
  ],
  [
    'What are homes near 418 Juniper St, Asheville, NC 28801 worth? And 12 Oak Street, Austin, TX?',
    'What are homes near [address], Asheville, NC [address] worth? And [address], Austin, TX?',
  ],
  [
    'Research Brightwater Logistics and its boss Priya Raman. Is Meadowbrook Elementary good?',
    'Research Brightwater Logistics and its boss [name]. Is Meadowbrook Elementary good?',
  ],
  // Brands, places and holidays can have people's names.
  ["What do Home Depot and Lowe's charge for cedar?", "What do Home Depot and Lowe's charge for cedar?"],
  [
    'What does a Rheem tankless heater cost in Fort Collins?',
    'What does a Rheem tankless heater cost in Fort Collins?',
  ],
  ["What sells on Etsy for Valentine's Day?", "What sells on Etsy for Valentine's Day?"],
  [
    '"Harlan Roofing in Boise. Ask for Pat Harlan". Research the company.',
    '"Harlan Roofing in Boise. Ask for [name]". Research the company.',
  ],
  ['Who are the competitors of Northwind Dental?', 'Who are the competitors of Northwind Dental?'],
  // Trees, dogs and cakes can have people's names, too. Other things are named after the place they come from.
  [
    'What do groomers charge for a Jack Russell? Jack Russell wants Douglas fir, Belgian chocolate and a Stanley knife',
    'What do groomers charge for a Jack Russell? [name] wants Douglas fir, Belgian chocolate and a Stanley knife',
  ],
  // After an article or a year, several capitalized words are a thing, unless an order or a call follows.
  [
    'Is a 2019 Honda CR-V better than a Nissan Leaf? The Yuki Tanaka order, and a call from a Sarah Miller',
    'Is a 2019 Honda CR-V better than a Nissan Leaf? The [name] order, and a call from a [name]',
  ],
  [
    "What do 250 Business Cards cost near Santa Rosa? It's near James Smith",
    "What do 250 Business Cards cost near Santa Rosa? It's near [name]",
  ],
  ['Which is better, Square or Clover, for Joy?', 'Which is better, Square or Clover, for [name]?'],
  [
    'What do caterers charge? Joy Summers has 80 guests. Mark is paying. Rose gold is in',
    'What do caterers charge? [name] has 80 guests. [name] is paying. Rose gold is in',
  ],
  ['What does gravel cost? In 2026 Mary Johnson moved', 'What does gravel cost? In 2026 [name] moved'],
  // People with the name of a brand, a season or a place, next to another name or at the beginning of a sentence.
  [
    "Price for Ford Miller's deck near Martina Stein? And near Cherry Hill? Summer's mom paid. Iris Bloom has 80 guests",
    "Price for [name]'s deck near [name]? And near Cherry Hill? [name]'s mom paid. [name] has 80 guests",
  ],
  [
    'Compare Stanley and Yeti. Is Clover or Toast better? Dr. Martens or Vans?',
    'Compare Stanley and Yeti. Is Clover or Toast better? Dr. Martens or Vans?',
  ],
  [
    'What does a shed cost? Faith Carpenter, 2 Church End. Lena, 21 Pine, and the flat on Gladstone Terrace',
    'What does a shed cost? [name], [address]. [name], [address], and the flat on [address]',
  ],
  [
    'Which venues are free on 12 February 2027 or May 4th? A band for Joy Summers on Saturday 9 Jan, 9 May Street',
    'Which venues are free on 12 February 2027 or May 4th? A band for [name] on Saturday 9 Jan, [address]',
  ],
  [
    'Is Hotel Sebastian free in May? What do Hever Castle and Villa Clara charge Joy Summers, 5 Abbey Manor, Leeds?',
    'Is Hotel Sebastian free in May? What do Hever Castle and Villa Clara charge [name], [address], Leeds?',
  ],
  [
    "Is Claridge's free for Joy Summers on 11 July? What does a wedding at Cliveden House cost? Does Ryanair fly to Faro?",
    "Is Claridge's free for [name] on 11 July? What does a wedding at Cliveden House cost? Does Ryanair fly to Faro?",
  ],
  [
    'What did condos in Lincoln Park sell for? Joy Summers wants a chair at Rose Cottage, 3 Mill Street, Ludlow',
    'What did condos in Lincoln Park sell for? [name] wants a chair at [address], Ludlow',
  ],
  [
    'Does Thomas fly from Luton? What does a taxi cost? Is Harry Young free 12 Dec?',
    'Does [name] fly from Luton? What does a taxi cost? Is [name] free 12 Dec?',
  ],
  // Ordinary words in other languages stay.
  [
    'Welche Blumen sind Mitte Juni in Bayern zu haben? Wie lange halten Ranunkeln? Julia Hölzl fragt',
    'Welche Blumen sind Mitte Juni in Bayern zu haben? Wie lange halten Ranunkeln? [name] fragt',
  ],
  [
    'Was kostet ein Bad in Köln? Es geht um Joy Summers, Anfrage von Xaver Ohnesorg',
    'Was kostet ein Bad in Köln? Es geht um [name], Anfrage von [name]',
  ],
  [
    'Quels sont les délais de La Poste ? Élodie Marchand attend',
    'Quels sont les délais de La Poste ? [name] attend',
  ],
  [
    'Was kostet ein Zaun? Für Jana Wolf, Am Bach 3, 6020 Innsbruck, und Unter den Linden 77',
    'Was kostet ein Zaun? Für [name], [address], 6020 Innsbruck, und [address]',
  ],
  [
    '¿Cuánto cuesta una Vespa Primavera? La casa está en Plaza Nueva 3, Sevilla',
    '¿Cuánto cuesta una Vespa Primavera? La casa está en [address], Sevilla',
  ],
  // Owners in a hurry leave out "street" or "road". Numbers that aren't addresses stay.
  [
    'jose needs drywall patched at 512 oak, price? going to 1120 maple tmrw, and sod over on 44 elm',
    '[name] needs drywall patched at [address], price? going to [address] tmrw, and sod over on [address]',
  ],
  ...[
    'is 300 ft of gravel enough, at 120 psi? bake at 350 degrees for 20 minutes',
    'what do 250 business cards cost, and brake pads for a 2019 ford transit',
    'what do 500 business cards on 16 pt stock cost, 300 rose petals and 4 tires 225 65 r17',
    'is #220 sandpaper right for oak, and which saw is part 40215588',
    'Was kostet der Versand von 2 kg nach Wien? What does a 40 m2 terrace cost, and one of 40 m²?',
    'What does a 3 bedroom house in Maple Grove rent for?',
    'is a 10 inch blade ok at 2000 rpm, is 12 awg enough for a shed, and m4 x 20 bolts',
  ].map((question) => [question, question]),
  [
    'what does a porch cost at 1217 e 63rd? y cuánto en la calle 8 numero 215, o en la calle 5',
    'what does a porch cost at [address]? y cuánto en la [address], o en la [address]',
  ],
  [
    '¿Cuánto cuesta una cerca de madera? Es para Lucía Fernández, Calle Mayor 12',
    '¿Cuánto cuesta una cerca de madera? Es para [name], [address]',
  ],
  [
    'Was verlangen andere für eine Badsanierung in Köln? Herr Özdemir fragt',
    'Was verlangen andere für eine Badsanierung in Köln? [name] fragt',
  ],
  ['Cosa costa una recinzione per Iva Rossi?', 'Cosa costa una recinzione per [name]?'],
  [
    'quelles couleurs sont à la mode cet automne, amélie dubois veut un tapis',
    'quelles couleurs sont à la mode cet automne, [name] veut un tapis',
  ],
])('removes people from "%s"', (question, sent) => {
  expect(asked({ question })).toBe(sent);
});

it('removes people, whatever their names are and however they are typed', () => {
  const sentences = [
    'What does a new roof cost? NAME is waiting for my quote.',
    'How much is a couch delivery in Omaha, NAME wants it on Friday',
    "Look up dog friendly hotels in Bend. It's for NAME and her sister.",
    "Price of a tree removal near NAME's house?",
    'Reply to NAME: how long does grout take to dry?',
    'Can I get a refund from Delta? NAME missed the flight.',
    'What would you charge NAME for a family portrait?',
    'Is PEX better than copper? Customer: NAME, phone 555-0134',
  ];
  const names = 'Joy Summers,Hope Miller,April Jones,Lars McDonald,Raj Silva,Emma French,Iris Winter';
  const left = names
    .split(',')
    .flatMap((name) => sentences.map((sentence) => sentence.replace('NAME', name)))
    .flatMap((sentence) => [sentence, sentence.toLowerCase()])
    .map((question) => asked({ question }))
    .filter((sent) => new RegExp(names.replace(/[ ,]/g, '|'), 'i').test(sent));
  expect(left).toEqual([]);
});

it('keeps a city that has the same name as a buyer', () => {
  vi.spyOn(myShop().orders, 'list').mockReturnValue([{ buyer: 'Austin Quill' } as OrderSummary]);
  expect(asked({ question: "What does clay cost in Austin? It's for Austin" })).toBe(
    "What does clay cost in Austin? It's for [name]",
  );
  expect(asked({ question: 'What does clay cost for Austin Davis?' })).toBe(
    'What does clay cost for [name]?',
  );
  const context = 'home services business: Reinigungsfirma (in Kassel)';
  expect(asked({ question: 'Was kostet Glas?', context })).toBe(`For a ${context}: Was kostet Glas?`);
  const saint = 'home services business (in St. Louis, Missouri)';
  expect(asked({ question: 'Is glass cheap?', context: saint })).toBe(`For a ${saint}: Is glass cheap?`);
});

it('keeps the words of a search, but removes the person that it is for', () => {
  vi.spyOn(myShop().orders, 'list').mockReturnValue([{ buyer: 'Zelda Quill' } as OrderSummary]);
  const end = modelWords('');
  const ask = (words: string) => asked({ question: words + end }).replace(end, '');
  const searches = 'elsa,buddha,rose,Zelda,thor hammer,st francis,lily,Luigi,makita,jade dragon'.split(',');
  expect(searches.map(ask)).toEqual(searches);
  // A first name next to a product is part of the product.
  const sold =
    'Zelda sign,Joy sign,Olive branch sign,hazel wood stand,Florence dome,Faith cross,Bruno house'.split(',');
  expect(sold.map(ask)).toEqual(sold);
  const abroad = ['Versand von 2 kg nach Wien', 'lampe mit holzfuß', 'Llavero de gato', 'Preise von Holz'];
  expect(abroad.map(ask)).toEqual(abroad);
  expect(ask(`vases, ${sold.join(', ')}`)).toBe(`vases, ${sold.join(', ')}`);
  const whose = [
    'Emma Davis sign',
    'emma davis sign',
    "Emma's sign",
    'sign for Joy',
    'sign, Emma Davis',
    'emma says it warps',
  ];
  expect(whose.map(ask).filter((sent) => /emma|davis|joy/i.test(sent))).toEqual([]);
  const lost = searches
    .flatMap((words) => [
      modelQuestion(words),
      ...marketQuestions(words, 'etsy'),
      ...reportQuestions({ topic: 'custom', custom: words }, ''),
    ])
    .filter((question) => asked({ question, most: 600 }) !== question);
  expect(lost).toEqual([]);
  for (const words of ['Maria Kowalski, 14 Elm Street', 'Zelda Quill', 'john smith'])
    expect(() => asked({ question: marketQuestions(words, 'etsy')[0]! })).toThrow('nothing was left');
  expect(ask('Rose Vase, Flexi Rex and Kuromi Keychain')).toBe('Rose Vase, Flexi Rex and Kuromi Keychain');
  expect(ask('Rose Vase for Emma Davis')).toBe('Rose Vase');
  for (const name of [
    '250 Business Cards',
    'Flexi Dragon 12 Inch',
    'Raspberry Pi 4 Case',
    'Set of 6 Oak Coasters',
  ])
    expect(ask(name)).toBe(name);
  expect(ask('name sign for Thandiwe')).toBe('name sign');
  expect(ask('house sign, 417 N. Sycamore')).toBe('house sign,');
});

it("keeps all of Pelmora's own questions, and removes only people from the owner's words in them", () => {
  const help = (problem: string, printer = '', material = '') =>
    printQuestion({ problem, printer, material });
  const lost = [
    ...Object.values(PRINTERS).map(({ name }) => help('the corners lift', name, 'ABS / ASA')),
    help('the corners lift'),
    ...Object.keys(RULES).flatMap((place) => marketQuestions('Rose Vase', place)),
    modelQuestion('phone stand'),
    modelWords('phone stand'),
    ...TOPICS.flatMap(({ key }) => reportQuestions({ topic: key, custom: 'New candle laws' }, 'Flexi Rex')),
    ...[true, false].flatMap((prints) => trendQuestions({ services: 'Rose Vase $12' }, prints)),
    ...Object.values(LIBRARY)
      .flatMap((tasks) => Object.values(tasks).flat())
      .flatMap(({ text }) => questionsOf({ task: `${text}Stone lamps`, files: [] })),
  ].filter((question) => asked({ question, most: 2000 }) !== question);
  expect(lost).toEqual([]);

  const long = asked({ question: help('it cracks. '.repeat(40), 'Creality K1 / K1C', 'PLA') });
  expect(long).toMatch(/cracks.* on a Creality K1 \/ K1C with PLA: .* 3D printing problem$/);
  expect(asked({ question: help('the sign for emma davis cracks', 'Prusa MINI') })).toMatch(
    /^the sign cracks on a Prusa MINI: /,
  );
});

it.each([
  ['Permits for a job', 'John Smith deck 12x16, Dayton', '[name] deck 12x16, Dayton'],
  ['Reply to a new lead', 'Emma Davis wants a cedar deck in Akron', '[name] wants a cedar deck in Akron'],
  ['Find a supplier', 'Olive branch candle', 'Olive branch candle'],
  // The place stays, because nothing can be found without it.
  ['Neighborhood guide', 'Barton Hills, Austin, for Emma Davis', 'Barton Hills, Austin,'],
  ['Neighborhood guide', 'Lincoln Park, Chicago, IL 60614', 'Lincoln Park, Chicago, IL 60614'],
  ['Market snapshot for an area', '80331 München', '80331 München'],
  ['Market snapshot for an area', 'Near 13579 Sepulveda, Dayton', 'Near, Dayton'],
  ['Background on an address', '418 Juniper St, Asheville, for Mary Lopez', '418 Juniper St, Asheville,'],
])('removes only people from a text that was pasted below "%s"', (title, pasted, sent) => {
  const tasks = Object.values(LIBRARY).flatMap((desks) => Object.values(desks).flat());
  const { text } = tasks.find((task) => task.title === title)!;
  // The owner may have changed the words of the ready-made task.
  for (const task of [text, text.replace('. ', '. Be brief. ')]) {
    const [question] = questionsOf({ task: task + pasted, files: [] });
    expect(asked({ question: question! })).toContain(`"${sent}". `);
  }
});

it('sends nothing if a question only contains people, or is in an alphabet whose names cannot be recognized', () => {
  for (const question of [
    'Mike Olson, 12 Oak Street',
    '王芳的花瓶要多少钱?',
    'Сколько стоит ваза для Ивана?',
  ])
    expect(() => asked({ question })).toThrow('Without names, nothing was left to look up.');
});
