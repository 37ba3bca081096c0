/** A random generator that makes the same choices each time for the same seed. */
export class Chance {
  constructor(private state: number) {}

  /** Returns a number from 0 up to, but not including, 1. */
  next(): number {
    this.state = (this.state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }
  /** Returns an integer from `from` to `to`, including both. */
  whole(from: number, to: number): number {
    return from + Math.floor(this.next() * (to - from + 1));
  }
  one<T>(of: readonly T[]): T {
    return of[this.whole(0, of.length - 1)]!;
  }
  /** Returns true with this probability. */
  is(often: number): boolean {
    return this.next() < often;
  }
}

/** A part of Pelmora, opened for random tests. */
export interface Game {
  /**
   * Each action does one thing that an owner could do and returns a description for the log. If it isn't possible
   * now, it does nothing and says so.
   */
  actions: Record<string, (chance: Chance) => Promise<string>>;
  /** Returns descriptions of everything that is wrong. Called after each action. */
  faults(): Promise<string[]>;
  close(): Promise<void>;
}

/** Opens a part of Pelmora with random contents. The same seed always gives the same contents. */
export type Room = (chance: Chance) => Promise<Game>;

/** The game's seed, then its actions, each with a seed of its own: ["7", "sell:123", "print:45"]. */
export type Steps = readonly string[];

export interface Played {
  steps: Steps;
  log: string[];
  faults: string[];
}

/** Performs the steps and stops at the first one that causes a fault. */
export async function replay(room: Room, steps: Steps): Promise<Played> {
  const [number, ...actions] = steps;
  const game = await room(new Chance(Number(number)));
  const log: string[] = [];
  const done = [number!];
  try {
    for (const action of actions) {
      const [name, chance] = action.split(':');
      done.push(action);
      const faults = await game.actions[name!]!(new Chance(Number(chance))).then(
        (words) => {
          log.push(`${name}: ${words}`);
          return game.faults();
        },
        (error: Error) => [`${name} failed: ${error.stack}`],
      );
      if (faults.length > 0) return { steps: done, log, faults };
    }
    return { steps: done, log, faults: [] };
  } finally {
    await game.close();
  }
}

/** The names of each room's actions. They are cached because opening a room can take seconds. */
const actionNames = new Map<Room, string[]>();

async function namesOf(room: Room): Promise<string[]> {
  if (!actionNames.has(room)) {
    const game = await room(new Chance(1));
    actionNames.set(room, Object.keys(game.actions));
    await game.close();
  }
  return actionNames.get(room)!;
}

/** Returns random steps, the same ones each time for the same `number`. */
export async function anyGame(room: Room, number: number, most = 40): Promise<Steps> {
  const chance = new Chance(number);
  const names = await namesOf(room);
  const actions = Array.from({ length: chance.whole(5, most) }, () => {
    return `${chance.one(names)}:${chance.whole(1, 99_999)}`;
  });
  return [String(number), ...actions];
}

/**
 * Leaves out steps as long as the same kind of fault remains, and returns the shortest list found. A step can take
 * seconds, so this first tries to leave out `many` steps at once, then fewer and fewer.
 */
export async function shortest(room: Room, failed: Played, many = failed.steps.length >> 1): Promise<Played> {
  let best = failed;
  for (let end = best.steps.length - 1; end > 1;) {
    const from = Math.max(1, end - many);
    const fewer = await replay(room, best.steps.toSpliced(from, end - from));
    if (fewer.faults.length > 0 && kindOfFault(fewer) === kindOfFault(failed)) best = fewer;
    end = Math.min(from, best.steps.length - 1);
  }
  if (many > 1) return shortest(room, best, many >> 1);
  // Some steps were only needed by steps that are left out now, so single steps are tried again.
  return best.steps.length < failed.steps.length ? shortest(room, best, 1) : best;
}

/** Returns the first fault without its names and numbers, which differ from game to game. */
const kindOfFault = ({ faults }: Played): string =>
  faults[0]!.replace(/["“].*?["”]|[\d.,]+/g, '').slice(0, 60);
