import { expect, test } from 'vitest';
import { defaults } from './defaults.js';
import { modelRequest } from './model_request.js';

test("the request for a 3D model has the business's phone number and hours", () => {
  const { settings, team } = defaults(0);
  Object.assign(settings.biz, { about: 'A bakery', contact: 'Call 555-0134', hours: 'Tue to Sat, 7 to 3' });
  const job = { task: 'A door sign with our phone number and hours', files: [] };
  expect(modelRequest('a', job, team['04']!, settings, 'anthropic', 5).ctx.about).toBe(
    'A bakery\nHow customers reach them: Call 555-0134\nHours: Tue to Sat, 7 to 3',
  );
});
