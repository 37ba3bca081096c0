import type { Page } from 'playwright-core';
import { SOME_ORDERS } from './demo/offers.js';

/** The screens that `npm run look` can show. Each function opens its screen, starting from the open office. */
export const SCREENS: Record<string, (page: Page) => Promise<unknown>> = {
  office: () => Promise.resolve(),
  walking: async (page) => {
    for (const [agent, task] of [
      ['01', 'Reply to the school about the medals.'],
      ['06', 'Write three posts about the new vase.'],
      ['08', 'Find out what similar vases cost.'],
    ]) {
      await page.locator('#agentSel').selectOption(agent);
      await page.locator('#task').fill(task);
      await page.locator('#send').click();
    }
    // After 3.5 seconds, the answers have arrived and the agents are walking to the owner with them.
    await page.waitForTimeout(3500);
  },
  inbox: (page) => tab(page, 'Inbox'),
  result: async (page) => {
    await tab(page, 'Inbox');
    await page.getByRole('button', { name: 'Open', exact: true }).first().click();
  },
  schedule: (page) => tab(page, 'Schedule'),
  team: (page) => tab(page, 'Team'),
  'find-model': async (page) => {
    await page.evaluate(() => PLM_FINDMODEL('phone stand'));
    await page.locator('#fmBox [type=submit]').click();
    await page.locator('#fmBox li').first().waitFor();
  },
  agent: async (page) => {
    await tab(page, 'Team');
    await page.locator('#tab-team li button').first().click();
  },
  workshop: async (page) => {
    await page.locator('#wsBtn').click();
    await page.locator('#workshop .model-card img').first().waitFor();
  },
  library: async (page) => {
    await page.locator('#libTopBtn').click();
    await page.locator('#wlGrid button').first().hover();
  },
  'library-design': async (page) => {
    await SCREENS.library!(page);
    await page.locator('[data-id=name_keychain]').click();
    await page.locator('.wl-params').waitFor({ timeout: 60_000 });
    await page.waitForTimeout(1000);
  },
  'library-figure': async (page) => {
    await SCREENS.library!(page);
    await page.locator('[data-tab="s:bodies"]').click();
    await page.locator('[data-id=body_child]').click();
    await page.locator('#wsPoseBtn').click({ timeout: 60_000 });
    await page.waitForTimeout(1000);
  },
  'workshop-object': (page) => editing(page, 'object'),
  'workshop-edit': (page) => editing(page, 'edit'),
  'workshop-sculpt': (page) => editing(page, 'sculpt'),
  'workshop-paint': (page) => editing(page, 'paint'),
  ...Object.fromEntries(
    ['Slice', 'Joint', 'Maker', 'Motion', 'Print'].map((name) => [
      `workshop-${name.toLowerCase()}`,
      async (page: Page) => {
        await editing(page, 'object');
        await page.locator(`#ws${name}Btn`).click();
        await page.waitForTimeout(500);
      },
    ]),
  ),
  'print-send': async (page) => {
    await SCREENS['workshop-print']!(page);
    await page.getByRole('tab', { name: 'Send to printer' }).click();
    await page.getByText('64%').waitFor();
  },
  'workshop-helper': async (page) => {
    await editing(page, 'object');
    await page.locator('#wsHelperBtn').click();
    await page.locator('#hpText').fill('Cut it in half with pegs');
    await page.locator('#hpText').press('Enter');
    await page.locator('#hpGo').waitFor();
  },
  photos: async (page) => {
    await page.locator('#wsBtn').click();
    await page.locator('.model-card', { hasText: 'A frog' }).click();
    await page.locator('#wsPhotos').click();
  },
  guide: (page) => guideTo(page, 'Pick a design'),
  'guide-change': async (page) => {
    await guideTo(page, 'Pick a design');
    await page.getByRole('button', { name: 'Use the Name keychain' }).click();
    await page.locator('#obTitle', { hasText: 'Make it yours' }).waitFor({ timeout: 60_000 });
    await page.waitForTimeout(1000);
  },
  'guide-end': async (page) => {
    await SCREENS['guide-change']!(page);
    await page.locator('.ob-acts').getByRole('button', { name: 'Next' }).click();
    await page.getByRole('button', { name: 'Do it for me' }).click();
    // Without a slicer on this computer, the guide has one more step that saves the file.
    const saved = page.locator('#obTitle', { hasText: 'saved' });
    await saved.or(page.getByText('What to try next')).waitFor({ timeout: 60_000 });
    if (await saved.isVisible()) await page.locator('.ob-acts').getByRole('button', { name: 'Next' }).click();
  },
  settings: (page) => page.locator('#settingsBtn').click(),
  'pair-phone': async (page) => {
    await page.locator('#settingsBtn').click();
    await page.locator('#pairPhone').click();
    await page.locator('#pairQr').waitFor();
  },
  about: (page) => fromSettings(page, 'About your business…'),
  starter: (page) => fromSettings(page, 'Run the starter pack'),
  setup: (page) => page.locator('#setupBox').waitFor(),
  'setup-key': async (page) => {
    await page.getByRole('button', { name: 'Next' }).click();
    await page.getByRole('button', { name: 'Connect my AI' }).click();
  },
  build: async (page) => {
    await page.locator('#agentSel').selectOption('04');
    await page.locator('#task').fill('A pen holder for my desk, with a little fox');
    await page.locator('#send').click();
    await page.locator('.build-steps').getByText('Leaves around the foot').waitFor({ timeout: 120_000 });
    await page.waitForTimeout(3000);
  },
  'cut-files': async (page) => {
    await page.locator('#toolsBtn').click();
    await page.locator('#cutBtn').click();
    await page.locator('#cutlBox img').nth(5).waitFor();
  },
  'cut-template': async (page) => {
    await SCREENS['cut-files']!(page);
    await page.getByRole('searchbox').fill('age topper');
    await page.locator('[data-id=bday-name-age-topper]').click();
    await page.locator('#cutlF_name').fill('Mila');
    await page.getByRole('button', { name: 'Make my files' }).click();
    await page.getByText('Your files are ready').waitFor();
  },
  manager: async (page) => {
    await page.locator('#agentSel').selectOption('18');
    await page.getByRole('button', { name: 'Open Business Manager' }).click();
    await page.getByText('profit per item from My shop').waitFor();
  },
  'manager-off': async (page) => {
    await SCREENS.manager!(page);
    await page.getByRole('button', { name: 'Turn off' }).click();
  },
  plan: async (page) => {
    await SCREENS.manager!(page);
    await page.getByRole('button', { name: "Make today's plan now" }).click();
    await tab(page, 'Inbox');
    await page.locator('.plan-jobs').waitFor();
  },
  product: async (page) => {
    await SCREENS.manager!(page);
    await page.getByLabel('Your idea').fill('pumpkin planter');
    await page.getByRole('button', { name: 'Start' }).click();
    await page.getByRole('button', { name: 'Do it' }).click();
    await tab(page, 'Inbox');
    await page.locator('.product-design').waitFor();
  },
  keywords: async (page) => {
    await page.locator('#agentSel').selectOption('08');
    await page.getByRole('button', { name: 'Keyword and price research' }).click();
    await page.getByLabel('What are you selling?').fill('red panda fidget');
  },
  'keywords-numbers': async (page) => {
    await SCREENS.keywords!(page);
    await page.getByRole('button', { name: "Next: Etsy's numbers" }).click();
    await page.getByRole('button', { name: 'Paste from Insights' }).click();
    await page
      .getByLabel('Paste rows')
      .fill(
        'red panda fidget\t4,120\t15,800\narticulated red panda\t1,260\t3,050\nflexi red panda\t890\t7,400\n3d printed fidget\t18,900\t642,000\nstocking stuffer toy\t24,600\t4,310,000\nred panda desk toy\t38\t410\nmini red panda',
      );
    await page.getByRole('button', { name: 'Add these rows' }).click();
  },
  'keywords-results': async (page) => {
    await SCREENS['keywords-numbers']!(page);
    await page.getByRole('button', { name: 'See results' }).click();
    await page.getByText('Checked online').waitFor();
  },
  'keywords-listing': async (page) => {
    await SCREENS['keywords-results']!(page);
    await page.getByRole('button', { name: 'Write my listing' }).click();
    await page.getByText('Your listing is ready').waitFor();
  },
  sell: async (page) => {
    await page.locator('#toolsBtn').click();
    await page.locator('#sellBtn').click();
    await page.getByRole('tab', { name: 'Personalized name gifts' }).click();
    await page.getByAltText('QR code').waitFor();
  },
  'sell-new': async (page) => {
    await SCREENS.sell!(page);
    await page.getByRole('button', { name: 'New offer' }).click();
    await page.getByLabel('Offer name').fill('Personalized name gifts');
    await page.getByRole('button', { name: 'Add a design' }).click();
    await page.locator('[data-id="maker:name_sign:keychain"]').click();
  },
  'sell-orders': async (page) => {
    await SCREENS.sell!(page);
    await page.getByRole('tab', { name: 'Make orders' }).click();
    await page.getByLabel('Codes from your orders').fill(SOME_ORDERS);
    await page.getByRole('button', { name: 'Check codes' }).click();
    await page.locator('.order-row').first().waitFor();
  },
  shop: async (page) => {
    await page.locator('#toolsBtn').click();
    await page.locator('#shopBtn').click();
    await page.getByText('Good to know').waitFor();
  },
  'shop-board': async (page) => {
    await shop(page, 'Orders');
    await page.getByText('64%').waitFor();
  },
  'shop-order': async (page) => {
    await shop(page, 'Orders');
    await page.locator('.order-card').first().click();
  },
  'shop-sale': async (page) => {
    await shop(page, 'Orders');
    await page.getByRole('button', { name: 'Add an order' }).click();
  },
  'shop-import': async (page) => {
    await shop(page, 'Orders');
    await page.getByRole('button', { name: 'Import orders' }).first().click();
    await page.getByText('First new orders').waitFor();
  },
  'shop-stock': (page) => shop(page, 'Stock'),
  'shop-spool': async (page) => {
    await shop(page, 'Stock');
    await page.getByRole('button', { name: 'Add a spool' }).click();
  },
  'shop-product': async (page) => {
    await shop(page, 'Products');
    await page.getByRole('tab', { name: 'Photo moon lamp' }).click();
  },
  'shop-fees': (page) => shop(page, 'Fees & settings'),
  watch: async (page) => {
    await watch(page);
    const olive = page.getByRole('region', { name: 'Olive' });
    await olive.getByText('Watch this printer').click();
    await olive.getByText('Checking again').waitFor();
    await olive.getByRole('button', { name: 'Check now' }).click();
    await olive.getByText('Your print may have failed').waitFor();
    await page.getByText('Looks fine').waitFor();
  },
  'watch-alert': async (page) => {
    await SCREENS.watch!(page);
    await page.locator('#pwClose').click();
  },
  'watch-history': async (page) => {
    await SCREENS.watch!(page);
    await tab(page, 'History');
  },
  'watch-settings': async (page) => {
    await watch(page);
    await tab(page, 'Settings');
  },
  'watch-first': async (page) => {
    await page.evaluate(() => plm.z48.call('z48:watch:settings', { seen: false }));
    await watch(page);
  },
  studio: async (page) => {
    await page.locator('#studioBtn').click();
    await page.locator('#studioBox .picture-card').first().waitFor();
  },
  'studio-form': async (page) => {
    await SCREENS.studio!(page);
    await page.locator('[data-id=qr_plaque]').click();
    await page.getByText('Wi-Fi login').click();
    await page.getByLabel('Wi-Fi name').fill('Moon & Mint Guests');
    await page.getByLabel('Wi-Fi password').fill('lavender-latte');
  },
  'kit-tabs': async (page) => {
    await SCREENS.kit!(page);
    await page.getByRole('button', { name: 'Open a screen with tabs' }).click();
    await page.getByRole('tab', { name: 'Products' }).click();
  },
  kit: async (page) => {
    await page.evaluate(() => {
      location.hash = 'kit';
    });
    await page.reload();
  },
};

/** These screens need an office that hasn't been set up yet. */
export const NEW_OFFICE = ['setup', 'setup-key'];

async function guideTo(page: Page, title: string): Promise<void> {
  await page.locator('#settingsBtn').click();
  await page.getByRole('button', { name: 'Show me how to make my first print' }).click();
  await page.locator('#obPrinter').selectOption({ label: 'Bambu Lab A1' });
  await page.locator('.ob-acts').getByRole('button', { name: 'Next' }).click();
  await page.getByRole('button', { name: 'Open it for me' }).click();
  await page.locator('#obTitle', { hasText: title }).waitFor();
  await page.waitForTimeout(600);
}

async function editing(page: Page, mode: string): Promise<void> {
  await page.locator('#wsBtn').click();
  await page.locator('.model-card', { hasText: 'A frog' }).click();
  await page.locator('#wsEdit').click();
  await page.locator('#wsParts button').first().click();
  await page.keyboard.press('g');
  await page.locator('#wsFit').click();
  await page.locator(`[data-mode=${mode}]`).click();
  await page.locator(`[data-mode=${mode}][aria-selected=true]`).waitFor();
  const { x, y, width, height } = (await page.locator('#wsCanvas').boundingBox())!;
  await page.mouse.move(x + width * 0.46, y + height * 0.6);
  await page.waitForTimeout(1000);
}

async function watch(page: Page): Promise<void> {
  await page.locator('#toolsBtn').click();
  await page.locator('#watchBtn').click();
  await page.locator('#pwBox').waitFor();
}

async function shop(page: Page, name: string): Promise<void> {
  await SCREENS.shop!(page);
  await tab(page, name);
}

async function fromSettings(page: Page, button: string): Promise<void> {
  await page.locator('#settingsBtn').click();
  await page.getByRole('button', { name: button }).click();
}

function tab(page: Page, name: string): Promise<void> {
  return page.getByRole('tab', { name }).click();
}
