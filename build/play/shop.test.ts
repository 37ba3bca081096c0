import { expect, test } from 'vitest';
import { anyGame, replay } from './play.js';
import { room } from './shop.js';

test('after random actions in My shop, its stock and sums are as expected', async () => {
  for (let number = 1; number <= 20; number++) {
    const { steps, faults } = await replay(room, await anyGame(room, number));
    expect(faults, `npm run play -- shop ${steps.join(' ')}`).toEqual([]);
  }
});
