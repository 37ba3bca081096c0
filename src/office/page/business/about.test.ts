import { beforeEach, expect, test, vi } from 'vitest';
import { office, provide } from '../actions.js';
import { fakeBack } from '../testing/fake_back.js';
import { officeHtml } from '../testing/office_html.js';

officeHtml();
let readable = true;
const back = fakeBack({
  'keys.status': () => ({ anthropic: true }),
  'app.fromSite': () => ({
    ...(readable
      ? {
          ok: true,
          fields: {
            name: 'Juniper & Oak',
            about: 'Gifts in wood',
            hours: '9 to 5',
            contact: 'Call 555-0134\nhi@juniper.example',
          },
        }
      : { ok: false, error: "Couldn't read the details." }),
    inTok: 1e6,
    outTok: 0,
  }),
  'app.readTextFile': () => ({ ok: true, name: 'prices.csv', text: 'Mug;24' }),
});
const { S } = await import('../state/office.js');
await import('../settings/settings.js');
await import('./about.js');
const note = vi.fn();
provide({ note });

const box = document.querySelector<HTMLElement>('#aboutBox')!;
const field = (name: string) => box.querySelector<HTMLInputElement>(`#ab-${name}`)!;
const press = (label: string) =>
  [...box.querySelectorAll('button')].find(({ textContent }) => textContent === label)!.click();
const settled = () => new Promise((done) => setTimeout(done, 10));

beforeEach(() => {
  S.settings.biz = { type: 'ecommerce', hours: 'Always' };
  S.settings.rates.anthropic = { in: 2, out: 10 };
  S.usage.cost = 0;
  void office.openAbout();
  box.querySelector<HTMLInputElement>('#abSite')!.value = 'juniper.example';
});

test('reading the website fills only empty fields, a double click pays once, and the name is stored with Save', async () => {
  press('Fill from website');
  press('Fill from website');
  await settled();
  expect(['about', 'hours', 'contact'].map((name) => field(name).value)).toEqual([
    'Gifts in wood',
    'Always',
    'Call 555-0134; hi@juniper.example',
  ]);
  expect(back.asked('app.fromSite')).toHaveLength(1);
  expect(S.usage.cost).toBe(2);
  expect(box.textContent).toContain('Filled in 2 fields from your website.');
  expect(S.settings.biz.name).toBeUndefined();
  press('Cancel');
  expect(S.settings.biz.about).toBeUndefined();
});

test('the cost of reading the website is counted even if the answer is unusable', async () => {
  readable = false;
  press('Fill from website');
  press('Cancel');
  await settled();
  readable = true;
  expect(S.usage.cost).toBe(2);
  expect(box.textContent).toContain("Couldn't read the details.");
  expect(note).toHaveBeenCalledWith("Couldn't read the details.", true);
});

test('adding a file again asks the owner to delete its old text', async () => {
  press('Add from a file');
  await settled();
  expect(box.textContent).toContain('Added prices.csv. Check it, then Save.');
  press('Add from a file');
  await settled();
  expect(box.textContent).toContain('Delete the old one');
  const long = `From prices.csv:\n${'Mug;24\n'.repeat(1710)}`;
  field('facts').value = long;
  press('Add from a file');
  await settled();
  expect(box.textContent).toContain('Delete its old text');
  expect(field('facts').value).toBe(long);
  press('Cancel');
});

test('if the form is saved before the website is read, the result is there the next time it opens', async () => {
  press('Fill from website');
  press('Save');
  await settled();
  expect(S.settings.biz.about).toBe('');
  void office.openAbout();
  expect([field('about').value, field('hours').value]).toEqual(['Gifts in wood', 'Always']);
  press('Cancel');
});

test('no website is read once the monthly limit is reached', async () => {
  S.usage.cost = S.settings.budget;
  const before = back.asked('app.fromSite').length;
  press('Fill from website');
  await settled();
  expect(back.asked('app.fromSite')).toHaveLength(before);
  expect(box.textContent).toContain('Your monthly limit of $20 is reached.');
});

test('unsaved input survives a reload, until it is saved or canceled', async () => {
  field('about').value = 'Gifts in oak';
  field('about').dispatchEvent(new Event('input', { bubbles: true }));
  // Opens the form as after a reload. Meanwhile, another computer has changed the office.
  S.settings.biz.hours = 'Mornings';
  void office.openAbout();
  expect([field('about').value, field('hours').value]).toEqual(['Gifts in oak', 'Mornings']);
  expect(box.textContent).toContain("It isn't saved yet.");
  press('Cancel');
  void office.openAbout();
  expect(field('about').value).toBe('');
  expect(box.textContent).not.toContain("It isn't saved yet.");
});

test('"Skip for now" keeps the input for the next time', () => {
  void office.openAbout({ firstRun: true });
  field('about').value = 'Gifts in ash';
  field('about').dispatchEvent(new Event('input', { bubbles: true }));
  press('Skip for now');
  expect(S.settings.biz.about ?? '').toBe('');
  void office.openAbout();
  expect(field('about').value).toBe('Gifts in ash');
});

test('the owner is told when a pasted text is too long and was cut', () => {
  const paste = (text: string) => {
    field('services').value = text;
    field('services').dispatchEvent(new Event('input', { bubbles: true }));
    return box.textContent!.includes('That box is full');
  };
  expect([paste('Gate valve, $49\n'.repeat(300).slice(0, 3000)), paste('Gate valve, $49')]).toEqual([
    true,
    false,
  ]);
});
