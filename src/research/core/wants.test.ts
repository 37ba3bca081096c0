import { expect, it } from 'vitest';
import type { AgentJob } from '../../office/core/job.js';
import { teamFrom } from '../../office/core/defaults.js';
import { LIBRARY } from '../../office/core/library/index.js';
import type { BusinessType, TeamEntry } from '../../office/core/state.js';
import { businessLine, questionsOf, wants } from './wants.js';

const job = (task: string, more: Partial<AgentJob> = {}): AgentJob => ({ task, files: [], ...more });
const agent = (role: string, more: Partial<TeamEntry> = {}): TeamEntry => ({
  name: 'Ann',
  role,
  instr: '',
  web: false,
  t3d: false,
  budget: 0,
  provider: '',
  ...more,
});
const researcher = agent('Market Researcher');
const writer = agent('Quote Responder');
const bookkeeper = agent('Bookkeeper');
const pdf = { name: 'lease.pdf', mime: 'application/pdf', data: '' };

it.each<[string, TeamEntry, Partial<AgentJob>, boolean]>([
  ['What is the minimum wage in Ohio in 2027?', bookkeeper, {}, true],
  ['How much do similar vases cost?', bookkeeper, {}, true],
  ['Write three posts about the latest clay trends', agent('Social Media Manager'), {}, true],
  ['Which permits does a deck need in Denver?', agent('Follow-Up'), {}, true],
  ['Vase trends!', researcher, {}, true],
  ['Find out whether dishwashers harm our glaze', writer, {}, true],
  ['Vase trends', researcher, {}, false],
  ['¿Cuánto cobran otros por pintar una casa?', bookkeeper, {}, true],
  ['welche Farben sind diesen Herbst gefragt', bookkeeper, {}, true],
  ['welche Rechnungen sind offen', bookkeeper, {}, false],
  ['Bestätige Frau Huber den Termin am Freitag', writer, {}, false],
  ['How much does Marisol still owe for the gutters?', researcher, {}, false],
  ['What does a heat pump cost?\nHow much does Marisol still owe us?', researcher, {}, true],
  ['Five slogans for our spring sale', agent('Marketing Writer'), {}, false],
  ['Which of our products makes the most money?', researcher, {}, false],
  ['Plan the week', bookkeeper, {}, false],
  ['Write a post about the new clay and check the facts online', writer, {}, true],
  ['Finde heraus, was ein Marktstand kostet', writer, {}, true],
  ['Ta reda på vad andra tar för ett besök', writer, {}, true],
  ['Trouve un nom pour ma bougie', writer, {}, false],
  ['Procura eventos no Porto em maio', writer, {}, true],
  ['Escribe un post sobre velas. Procura que sea corto', writer, {}, false],
  ['Procura um nome para o novo bolo', writer, {}, false],
  ['When does the DMV in Mesa open today?', writer, {}, true],
  ["Tell Ann that we can't paint in this weather", writer, {}, false],
  ['Check if FedEx delivers to PO boxes', writer, {}, true],
  ['Check if Bob has paid', writer, {}, false],
  ['What does the Thermomix TM6 weigh?', writer, {}, true],
  ['Is the kitchen of Mary Johnson done?', writer, {}, false],
  ['Check with Bob that the online order is right', writer, {}, false],
  ["Find a nicer way to say that we're closed", writer, {}, false],
  ['Tell Priya that it comes on Friday because the supplier is late', writer, {}, false],
  ['Escreve uma reclamação ao fornecedor: o leite azedou', writer, {}, false],
  ['Schreib dem Lieferanten, dass Milch fehlt', writer, {}, false],
  ['Finde einen Lieferanten für Hafermilch', writer, {}, true],
  ['Tell Bob that the permit arrived', writer, {}, false],
  ['Write a job ad for a stylist with a Nevada license', writer, {}, false],
  ['Write a list of the permits that a deck needs in Boise', writer, {}, true],
  ['What oven mitt material is safest?', writer, {}, true],
  ['¿Cuánto han subido los precios de la cera?', writer, {}, true],
  ['Vad har han beställt?', writer, {}, false],
  ['När är mitt möte med Emil?', writer, {}, false],
  ['Which hair colors are in this fall?', writer, {}, true],
  ['How do I get rid of ants in a kitchen?', writer, {}, true],
  ['How do I tell a customer that her cake fell?', writer, {}, false],
  ['Tell Marcus how long a mortgage approval usually takes', writer, {}, true],
  ['Tell Marcus how long the porch takes', writer, {}, false],
  ['Reply to Priya: does a wall charger need its own breaker?', writer, {}, true],
  ['Buyer wrote: hi, can you ship to Canada? say yes, 18 dollars', writer, {}, false],
  ['how much is a mens cut? tell him 28', writer, {}, false],
  ['What sold best this month', researcher, {}, false],
  ['Has Bob signed the offer?', writer, {}, false],
  ['Calculate the profit of a mug: clay 1.20, glaze .60, sells for 24', bookkeeper, {}, false],
  ['Compare these two quotes: Ferguson 412, Menards 389', bookkeeper, {}, false],
  ['Write a thank-you note to our best customer', researcher, {}, false],
  ['Write a post about our new prices', agent('Social Media Manager'), {}, false],
  ['Reply to this: "How much for 40 medals? Is it the latest model?"', writer, {}, false],
  ['Translate this into Spanish:\nHello Wren, how much is the market rent right now?', writer, {}, false],
  ['Dear Tamsin, what are the current interest rates?\n\nPlease make this friendlier', writer, {}, false],
  ['Answer this customer:\n\nHi! What does a parcel to Canada cost?\nIs resin safe?', writer, {}, false],
  ['Hello, what is the going rate for a deck?\nLou\n\nAnswer him that we are full', writer, {}, false],
  ['Hi! What does a parcel to Canada cost? Lou\n\nAnswer: 18 dollars', writer, {}, false],
  ['Guten Tag, was kostet eine Urne? Gruß, Lemke\n\nBitte antworten', writer, {}, false],
  ['Hallo, mein Knie schmerzt. Was kostet ein Termin? Lemke\n\nSag ihm, 25 €', writer, {}, false],
  ['Dzień dobry, ile kosztuje wizyta? Ewa\n\nPrzetłumacz to na angielski', writer, {}, false],
  ['Beantwoord deze mail:\n\nHoi Sanne, kan een rolstoel naar binnen? Femke', writer, {}, false],
  ['Beste Sanne, wat kost een slot? Groet, Femke\n\nBeantwoord dit kort', writer, {}, false],
  ['Olá, o meu filho faz 7 anos. Quanto custa um bolo? Marta\n\nDiz-lhe que são 25 €', writer, {}, false],
  ['Responda a este email:\n\nBoa tarde, a que horas abre o café?', writer, {}, false],
  ['Traduz para inglês:\nA que horas abre o café?', writer, {}, false],
  ['Que bolos vendemos mais?', bookkeeper, {}, false],
  ['Vertaal dit naar het Engels:\nHoe laat begint het spel?', writer, {}, false],
  ['Svara på mejlet:\n\nHej Maja! Jag har diskbråck. Får jag cykla? Emil', writer, {}, false],
  ['Kära Maja, vad kostar ett besök? Kram Eva\n\nSvara kort', writer, {}, false],
  ['Översätt till engelska:\nNär börjar kursen?', writer, {}, false],
  ['Kommer Emil till henne på torsdag?', writer, {}, false],
  ['Måste jag ha en försäkring som fysioterapeut?', writer, {}, true],
  ['Witam, ile kosztuje gałka? Pozdrawiam, Ewa\n\nOdpisz, że 12 euro', writer, {}, false],
  ['Ile zapłaciła nam pani Nowak?', writer, {}, false],
  ['Odpowiedz krótko:\n\nSzanowna Pani,\nbolą mnie plecy. Ile kosztuje wizyta?', writer, {}, false],
  ['Vastaa lyhyesti:\n\nHyvä Maja,\nselkäni on kipeä. Mitä käynti maksaa?', writer, {}, false],
  ['Ann,\nmy son has asthma. What does a candle cost?\nTom\n\nAnswer: 18 dollars', writer, {}, false],
  ['Schellackpolitur Preis', writer, {}, true],
  ['Invito natalizio cena', writer, {}, false],
  ['Sprawdź w internecie ceny szelaku', writer, {}, true],
  ['Subject: Clips\n\nHi, I need 40 cable clips. What do they cost?\nLorna', writer, {}, false],
  ['Look up what others charge and answer her:\n\nHi, what is a poodle groom? Bea', writer, {}, true],
  ['Please answer:\nWhat does a vase cost?\nWhich glaze is food safe?', writer, {}, true],
  ['Translate our menu and look up what others charge', writer, {}, true],
  ['Summarize the attached offers and compare the prices', researcher, { files: [pdf] }, false],
  ['Look up what such a lease costs elsewhere', researcher, { files: [pdf] }, true],
  ['No, Maria Lopez lives at 12 Oak Lane, and the price is $40', researcher, { threadOf: 'a' }, false],
  ['Now search online for cheaper ones', researcher, { threadOf: 'a' }, true],
  ['Plan the week', bookkeeper, { research: true }, true],
  ['How much do vases cost?', agent('Market Researcher', { research: false }), {}, false],
  ['How much do vases cost?', agent('Market Researcher', { img: true }), { research: true }, false],
  ['How much do vases cost?', researcher, { meshy: true }, false],
])('decides whether to look up "%s"', (task, who, more, expected) => {
  expect(wants(who, job(task, more))).toBe(expected);
});

it('looks up ready-made tasks that need facts from the web, and questions about failed prints', () => {
  const looked = Object.entries(LIBRARY).flatMap(([type, desks]) => {
    const team = teamFrom(type as BusinessType);
    return Object.entries(desks).flatMap(([id, tasks]) =>
      tasks.filter(({ text }) => !team[id]!.web && wants(team[id], job(text))).map(({ title }) => title),
    );
  });
  expect(looked).toEqual(['Fix a failed print']);
});

it.each(['Research: new trends! Which ones sell in Porto?', 'Compare prices for these:\nPLA,\nPETG,\nABS'])(
  'sends the whole request "%s"',
  (task) => expect(questionsOf(job(task))).toEqual([task]),
);

it.each([
  'What do others charge?\n\nAnn,\nmy son has asthma. What does a candle cost?\nTom',
  'Ann,\nmy son has asthma. What does a candle cost?\nTom\n\nWhat do others charge?',
])('sends only the wish of the letter in "%s"', (task) =>
  expect(questionsOf(job(task))).toEqual(['"What does a candle cost?". What do others charge?']),
);

it('puts a pasted text before the request, and describes the business', () => {
  const pasted =
    'Find what is known about the company below.\n\nPaste what they wrote below:\nHarlan Roofing in Boise.\nSee https://www.harlan-roofs.com/a?b=1';
  expect(questionsOf(job(pasted))).toEqual([
    '"Harlan Roofing in Boise. See harlan-roofs.com". Find what is known about the company.',
  ]);
  expect(
    businessLine({
      type: 'ecommerce',
      name: 'Oak & Ash',
      about: 'Hand-stitched leather wallets and belts. We are two.',
      area: 'Leeds, ships worldwide',
    }),
  ).toBe('web shop: Hand-stitched leather wallets and belts (in Leeds)');
  expect(
    businessLine({ type: 'ecommerce', area: 'We ship in the US and Canada; pickup on Elm Street' }),
  ).toBe('web shop (in the US and Canada)');
  const about = 'Desk trays made by Ignatius Wole and Bo Quill in ash';
  expect(businessLine({ type: 'printing3d', about, area: 'Ships to the US' })).toBe(
    '3D printing shop: Desk trays in ash (in the US)',
  );
  expect(businessLine({ type: 'contractor', area: 'Kassel und Umgebung' })).toBe(
    'home services business (in Kassel)',
  );
  expect(businessLine({ type: 'contractor', area: 'Greater Portland, Maine and 30 miles around' })).toBe(
    'home services business (in Portland, Maine)',
  );
});

it('sends only what a letter asks for', () => {
  const letter =
    "Hey, it's Sunil. My wife is in hospital. I need an urn with a paw. What do they cost?\nSunil";
  const about = '"I need an urn with a paw. What do they cost?". ';
  const ask = 'How much do urns usually cost?';
  for (const task of [
    `${letter}\n\n${ask}`,
    `${ask}\n\n${letter}`,
    `Subject: Urn\n\n${letter}\n\n${ask}`,
    `${ask}\n\nSubject: Urn\n\n${letter}`,
  ])
    expect(questionsOf(job(task))).toEqual([about + ask]);
  const own = ['What does a vase cost?', 'Which glaze is food safe?'];
  expect(questionsOf(job(`Hi Ann,\n\n${own.join('\n\n')}`))).toEqual(own);
});

it.each([
  'Please send me a quote for a copper gutter.',
  "I'd like a cake with a dragon.",
  'Dr. Miller says that I need a ramp.',
  'I need a ramp at 12 Palm Dr.',
])('finds what a letter asks for: "%s"', (wish) => {
  const letter = `Hi, it's Sunil. My wife is ill. ${wish} My mother, too. Bye!`;
  expect(questionsOf(job(`What do others charge for this?\n\n${letter}`))).toEqual([
    `"${wish}". What do others charge for this?`,
  ]);
});

it('asks at most three questions that a task lists, or else the whole task', () => {
  const asked = [
    '1. What does a vase cost?',
    ' - Which glaze is safe? ',
    '• Who sells clay near us?',
    'And what now, Ann?',
  ];
  expect(questionsOf(job(`Please answer:\n${asked.join('\n')}`))).toEqual([
    'What does a vase cost?',
    'Which glaze is safe?',
    'Who sells clay near us?',
  ]);
  expect(questionsOf(job('Hi!\n1. What does a vase cost?'))).toEqual(['Hi!\n1. What does a vase cost?']);
  expect(questionsOf(job('Which invoices are still open?\nWhat does a vase cost?'))).toEqual([
    'What does a vase cost?',
  ]);
  expect(questionsOf(job('x', { rsQuestions: ['a', 'b', 'c', 'd'] }))).toEqual(['a', 'b', 'c']);
});
