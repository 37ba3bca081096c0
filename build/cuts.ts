// Checks and draws the templates of the cut files. `npm run cuts` lists the options.
import { resolve } from 'node:path';
import { chromium } from 'playwright-core';
import { readFonts } from '../src/cutlib/back/fonts.js';
import { isLight, viewSvg } from '../src/cutlib/core/job.js';
import { load } from '../src/cutlib/core/library.js';
import { render } from '../src/cutlib/core/render.js';
import { setFontBytes } from '../src/cutlib/core/text.js';
import { findChromium } from '../src/desktop/back/chromium/find.js';
import { sweep } from './cuts/sweep.js';

const HELP = `npm run cuts -- check [ID...]                        cuts every template with all its choices and lists faults
npm run cuts -- pictures FILE.png [ID...] [key=value...]  draws templates side by side;
                                                        size=min or size=max draws them as small or large as they may be`;

const [task, ...words] = process.argv.slice(2);
setFontBytes(readFonts());

function chosen(ids: string[]) {
  const all = load();
  const wrong = ids.find((id) => !all.some((template) => template.id.startsWith(id)));
  if (wrong) throw new Error(`No template's id begins with "${wrong}".`);
  return all.filter(({ id }) => ids.length === 0 || ids.some((one) => id.startsWith(one)));
}

async function pictures([file, ...rest]: string[]) {
  const values = Object.fromEntries(
    rest.filter((word) => word.includes('=')).map((word) => word.split(/=(.*)/s).slice(0, 2)),
  );
  const { size, ...typed } = values;
  const figures = chosen(rest.filter((word) => !word.includes('='))).map(({ id, min, max }) => {
    const sheet = render(id, typed, { size: size === 'min' ? min : size === 'max' ? max : Number(size) });
    const warned = sheet.warnings.length > 0 ? ' ⚠' : '';
    return `<figure class="${isLight(sheet) ? 'dark' : ''}">${viewSvg(sheet)}<figcaption>${id}${warned}</figcaption></figure>`;
  });
  const browser = await chromium.launch({ executablePath: findChromium()!, args: ['--no-sandbox'] });
  try {
    const page = await browser.newPage({ viewport: { width: 1600, height: 900 } });
    await page.setContent(`<style>
      body { margin: 0; display: grid; grid-template-columns: repeat(5, 1fr); gap: 6px; font: 13px sans-serif }
      figure { margin: 0; background: #e4e4e4; text-align: center }
      svg { width: 100%; height: 250px }
      .dark svg { background: #667 }
    </style>${figures.join('')}`);
    await page.screenshot({ path: resolve(file!), fullPage: true });
  } finally {
    await browser.close();
  }
}

function check(ids: string[]) {
  let count = 0;
  for (const { id } of chosen(ids))
    for (const fault of sweep(id)) {
      console.log(fault);
      count++;
    }
  console.log(`${count} faults`);
  process.exitCode = count > 0 ? 1 : 0;
}

if (task === 'pictures' && words.length > 0) await pictures(words);
else if (task === 'check') check(words);
else console.log(HELP);
