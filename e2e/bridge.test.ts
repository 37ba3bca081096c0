import { expect, it, onTestFinished } from 'vitest';
import { KEY_NAMES } from '../src/ai/core/providers.js';
import { openApp } from './open_app.js';

it('answers the office page, and no other frame or file', async () => {
  const app = await openApp();
  onTestFinished(async () => {
    await app.close();
  });
  const { page } = app;
  expect(Object.keys(await page.evaluate(() => plm.keys.status()))).toEqual(KEY_NAMES);

  const refused = await page.evaluate(async () => {
    const found: string[] = [];
    addEventListener('securitypolicyviolation', (e) => found.push(e.effectiveDirective));
    new Image().src = 'https://example.com/a.png';
    await fetch('https://example.com/').catch(() => {});
    await fetch('index.html').catch(() => {});
    document.head.append(Object.assign(document.createElement('script'), { text: 'window.ran = true' }));
    await new Promise((done) => setTimeout(done));
    return [...found.sort(), 'ran' in window];
  });
  expect(refused).toEqual(['connect-src', 'connect-src', 'img-src', 'script-src-elem', false]);

  await page.evaluate(async () => {
    for (const srcdoc of [false, true]) {
      const frame = document.createElement('iframe');
      if (srcdoc) frame.srcdoc = '<p>Not the office</p>';
      else frame.src = 'office/page/app.js';
      document.body.append(frame);
      await new Promise((done) => (frame.onload = done));
    }
  });
  const frames = page.frames().filter((f) => f !== page.mainFrame());
  expect(frames).toHaveLength(2);
  for (const frame of frames)
    expect(
      await frame.evaluate(async () => [
        await plm.keys.status().then(
          () => 'answered',
          (e: Error) => e.message,
        ),
        plm.state.load(),
        plm.state.saveNow('{}'),
      ]),
    ).toEqual(['Not allowed.', null, false]);
});
