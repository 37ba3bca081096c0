/** Chooses at random, and the same things again from the same number. */
export class Chance {
  constructor(private state: number) {}

  /** From 0 up to 1, without it. */
  next(): number {
    this.state = (this.state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }
  /** A whole number from `from` to `to`. */
  whole(from: number, to: number): number {
    return from + Math.floor(this.next() * (to - from + 1));
  }
  one<T>(of: readonly T[]): T {
    return of[this.whole(0, of.length - 1)]!;
  }
  /** True so often: 0.2 is once in five times. */
  is(often: number): boolean {
    return this.next() < often;
  }
}

/** A part of Pelmora as its owner finds it, with what can be done there. */
export interface Game {
  /** Each does one thing, if it can be done now, and tells it in words. `chance` decides what is left open. */
  deeds: Record<string, (chance: Chance) => Promise<string>>;
  /** What isn't as plain sense says it has to be. Asked after every deed. */
  faults(): Promise<string[]>;
  close(): Promise<void>;
}

/** Opens the same game each time for the same number. */
export type Room = (chance: Chance) => Promise<Game>;

/** The number of the game, and its deeds: "7 sell:123 print:45". The number behind a deed is that of its chance. */
export type Steps = readonly string[];

export interface Played {
  steps: Steps;
  told: string[];
  faults: string[];
}

/** Plays these steps until something is wrong. */
export async function replay(room: Room, steps: Steps): Promise<Played> {
  const [number, ...deeds] = steps;
  const game = await room(new Chance(Number(number)));
  const told: string[] = [];
  const done = [number!];
  try {
    for (const deed of deeds) {
      const [name, chance] = deed.split(':');
      done.push(deed);
      const faults = await game.deeds[name!]!(new Chance(Number(chance))).then(
        (words) => {
          told.push(`${name}: ${words}`);
          return game.faults();
        },
        (error: Error) => [`${name} failed: ${error.stack}`],
      );
      if (faults.length > 0) return { steps: done, told, faults };
    }
    return { steps: done, told, faults: [] };
  } finally {
    await game.close();
  }
}

/** Of the deeds in each room. To open a game may take seconds. */
const known = new Map<Room, string[]>();

async function namesOf(room: Room): Promise<string[]> {
  if (!known.has(room)) {
    const game = await room(new Chance(1));
    known.set(room, Object.keys(game.deeds));
    await game.close();
  }
  return known.get(room)!;
}

/** Steps of a game that nobody has played before. */
export async function anyGame(room: Room, number: number, most = 40): Promise<Steps> {
  const chance = new Chance(number);
  const names = await namesOf(room);
  const deeds = Array.from({ length: chance.whole(5, most) }, () => {
    return `${chance.one(names)}:${chance.whole(1, 99_999)}`;
  });
  return [String(number), ...deeds];
}

/** The shortest of these steps after which the same is wrong. A step may take seconds: first it leaves out `many` at once. */
export async function shortest(room: Room, found: Played, many = found.steps.length >> 1): Promise<Played> {
  let best = found;
  for (let end = best.steps.length - 1; end > 1;) {
    const from = Math.max(1, end - many);
    const fewer = await replay(room, best.steps.toSpliced(from, end - from));
    if (fewer.faults.length > 0 && kind(fewer) === kind(found)) best = fewer;
    end = Math.min(from, best.steps.length - 1);
  }
  if (many > 1) return shortest(room, best, many >> 1);
  // What was needed by a step that is gone now can go, too.
  return best.steps.length < found.steps.length ? shortest(room, best, 1) : best;
}

/** Names and numbers differ from game to game. */
const kind = ({ faults }: Played): string => faults[0]!.replace(/["“].*?["”]|[\d.,]+/g, '').slice(0, 60);
