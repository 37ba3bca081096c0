import { expect, test } from 'vitest';
import { anyGame, replay } from './play.js';
import { room } from './shop.js';

test('whatever happens in My shop, its stock and sums are what a plain notebook says', async () => {
  for (let number = 1; number <= 20; number++) {
    const { steps, faults } = await replay(room, await anyGame(room, number));
    expect(faults, `npm run play -- shop ${steps.join(' ')}`).toEqual([]);
  }
});
