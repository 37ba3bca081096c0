import { join } from 'node:path';
import { text } from '../../base/core/read.js';
import { MARK, toPortable, type Place } from '../core/portable.js';
import type { Item, Marks, Rec } from '../core/records.js';
import type { Compare } from './data_files.js';
import type { SyncState } from '../core/status.js';
import { dataFiles } from './data_files.js';
import { exchangeData, type AskPage, type DataRound, type Moment } from './exchange_data.js';
import { exchangeFiles, type FilesDeps, type Round } from './exchange_files.js';
import { writeLost, type Lost, type NameOf } from './lost_values.js';
import { hereIn } from './here.js';
import { changeId, openMemory } from './memory.js';
import { ownFiles, type OwnFiles } from './own_files.js';
import { openPieces } from './pieces.js';
import { openQuestions } from './questions.js';
import { openRoom, type Sends } from './room.js';
import { secretsOf } from './secrets.js';
import { openService } from './service.js';
import { Trouble } from './trouble.js';

interface SessionDeps extends Pick<FilesDeps, 'trash' | 'log' | 'now' | 'platform'> {
  DATA: () => string;
  docsRoot: () => string;
  libRoot: () => string;
  host: () => string;
  newHost: () => void;
  api: () => string;
  askPage: AskPage;
  compare: Compare;
}

/** Syncs this computer with one room. Each sync code has a session of its own. */
export type Session = ReturnType<typeof openSession>;

/**
 * How often a pass starts again because another computer replaced the head first. After that, the changes wait for
 * the next pass.
 */
const TRIES = 5;

export function openSession(code: string, deps: SessionDeps) {
  const { DATA, docsRoot, libRoot, host, log } = deps;
  const secrets = secretsOf(code);
  const questions = openQuestions();
  const dir = join(DATA(), 'sync');
  const memory = openMemory(dir, secrets.room, host, deps.newHost);
  const room = openRoom(openService(deps.api(), secrets), secrets, join(dir, 'packs'));
  const places = (): Place[] => [
    { name: 'docs', path: docsRoot() },
    { name: 'photos', path: libRoot() },
  ];
  const files = dataFiles(DATA, () => hereIn(docsRoot, libRoot), deps.compare);
  const pieces = openPieces(join(dir, 'files.json'));
  const postponed = new Set<string>();

  async function refresh(signal: AbortSignal): Promise<void> {
    if (await room.refresh(signal)) memory.seen(room.version, room.last, (store) => room.items(store));
    signal.throwIfAborted();
  }

  async function send(changes: Sends, signal: AbortSignal, moment?: Moment): Promise<void> {
    const hasChanges = [...changes.values()].some((some) => some.size > 0);
    // The first pass after the start sends a head even without changes. That's how a computer and a copy of its disk
    // notice each other before both run the day's schedules. At start and quit there's no time for it.
    const announcesItself = moment === 'open' && !memory.isAnnounced;
    if (!hasChanges && !announcesItself && room.version > 0) return;
    const id = changeId(room.version);
    const marks = Object.fromEntries([...changes].map(([store, some]) => [store, marksOf(some)]));
    const offering = () => memory.offering(id, room.version, marks);
    await room.send(changes, host(), id, offering, signal);
    memory.taken(id, room.version);
  }

  let own: OwnFiles | null = null;
  let gaveWay: SyncState['gaveWay'] = null;
  function onLost(lost: Lost[], nameOf: NameOf): void {
    try {
      const written = writeLost(docsRoot(), lost, nameOf, new Date(deps.now()));
      if (written)
        gaveWay = { ...written, about: [...new Set([...written.about, ...(gaveWay?.about ?? [])])] };
    } catch (error) {
      log('sync lost values', error);
    }
  }

  return {
    memory,
    questions,
    gaveWay: () => gaveWay,

    /**
     * Whether a missing file may still arrive from another computer. One that is in the base was here before, so the
     * owner has removed it.
     */
    mayCome(path: unknown): boolean {
      const portable = toPortable(text(path), hereIn(docsRoot, libRoot));
      if (typeof portable !== 'string' || portable[0] !== MARK) return false;
      const key = portable.slice(1);
      if (memory.base('files').has(key)) return false;
      return room.items('files').has(key) || !memory.isRemoved('files', key);
    },

    refresh,
    order: (id: string): Rec | null => room.items('shop').get(`orders/${id}`)?.value ?? null,

    /** Exchanges the office, the shop and the uses of photos: everything but files. */
    async data(moment: Moment, signal: AbortSignal): Promise<DataRound> {
      for (let tries = 1; ; tries++)
        try {
          await refresh(signal);
          own = await ownFiles({
            room,
            memory,
            pieces: await pieces,
            files,
            data: DATA(),
            docs: docsRoot(),
            here: hereIn(docsRoot, libRoot),
            log,
          });
          const round = await exchangeData(
            {
              room,
              memory,
              questions,
              askPage: deps.askPage,
              onLost,
              own,
              data: DATA(),
            },
            files,
            moment,
          );
          round.damaged ||= room.unread('files');
          await send(round.send, signal, moment);
          return round;
        } catch (error) {
          if (!(error instanceof Trouble && error.why === 'behind') || tries === TRIES) throw error;
        }
    },

    async files(moment: Moment, signal: AbortSignal): Promise<Round> {
      return exchangeFiles(
        {
          ...deps,
          room,
          memory,
          questions,
          postponed,
          pieces: await pieces,
          places: places(),
          sendOnly: moment === 'quit',
          isHeld: (key) => own?.isHeld(key) === true,
          send: (some) => send(new Map([['files', some]]), signal),
        },
        signal,
      );
    },
  };
}

function marksOf(changes: ReadonlyMap<string, Item | null>): Map<string, Marks | null> {
  return new Map([...changes].map(([key, record]) => [key, record?.marks ?? null]));
}
