// Random tests: each game performs random actions in one part of Pelmora, as its owner could, and checks after each
// that nothing has gone wrong. `npm run play` lists the options.
import { anyGame, replay, shortest, type Played, type Room } from './play/play.js';

/**
 * The imports sit inside functions, so only the chosen room's module is loaded.
 */
const ROOMS: Record<string, () => Promise<{ room: Room }>> = {
  shop: () => import('./play/shop.js'),
  office: () => import('./play/office.js'),
  workshop: () => import('./play/workshop.js'),
};

const HELP = `npm run play -- ROOM [--minutes 10] [--from 1]  plays new games, and shows what went wrong in as few steps as it takes
npm run play -- ROOM 7 sell:123 print:45        plays these steps again
Rooms: ${Object.keys(ROOMS).join(', ')}`;

const argv = process.argv.slice(2);
/**
 * Cuts the option and its value out of argv, so both calls must come before the rest is read as
 * room and steps: "shop --minutes 5" leaves just "shop".
 */
const option = (name: string, usual: number) => {
  const at = argv.indexOf(name);
  return at < 0 ? usual : Number(argv.splice(at, 2)[1]);
};
const minutes = option('--minutes', 10);
const from = option('--from', Date.now() % 1_000_000);
const [name = '', ...steps] = argv;

function tell({ steps, log, faults }: Played): void {
  console.log(['', ...log, ...faults.map((fault) => `WRONG: ${fault}`)].join('\n  '));
  if (faults.length > 0) console.log(`Again: npm run play -- ${name} ${steps.join(' ')}`);
}

if (!ROOMS[name]) console.log(HELP);
else {
  const { room } = await ROOMS[name]();
  // Given steps are played once, and the exit below keeps the timed loop from starting.
  if (steps.length > 0) {
    const played = await replay(room, steps);
    tell(played);
    process.exit(played.faults.length > 0 ? 1 : 0);
  }
  const end = Date.now() + minutes * 60_000;
  let games = 0;
  let failedGames = 0;
  // The clock is checked only between games, so the last one may run past the end. Numbers count
  // up from the start that the summary prints, which can be passed to --from again.
  for (let number = from; Date.now() < end; number++) {
    const played = await replay(room, await anyGame(room, number));
    games++;
    if (played.faults.length === 0) continue;
    failedGames++;
    tell(await shortest(room, played));
  }
  console.log(`${games} games from ${from}, ${failedGames} went wrong`);
  // The exit code tells a calling script whether a game went wrong.
  process.exit(failedGames > 0 ? 1 : 0);
}
