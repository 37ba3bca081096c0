import type { Log } from '../../../base/back/context.js';
import type { DataFolder } from '../../../base/back/data_folder.js';
import { fields, list } from '../../../base/core/read.js';
import type { Fields } from '../../../base/core/result.js';
import { UNDER_WAY } from '../../../office/core/data.js';

/** The page's list of its running work. It is stored in a file, so that the next page can read it. */
export interface UnderWayFile {
  read: () => Fields;
  /** Returns false if the list wasn't saved. */
  write: (now: unknown) => boolean;
  /** The number of tasks that the page is working on. */
  tasks: () => number;
}

export function openUnderWay(data: Pick<DataFolder, 'readJSON' | 'writeJSON'>, log: Log): UnderWayFile {
  let tasks = 0;
  return {
    read: () => fields(data.readJSON<unknown>(UNDER_WAY, {})),
    write(now) {
      tasks = list(fields(now).tasks).length;
      try {
        data.writeJSON(UNDER_WAY, fields(now));
        return true;
      } catch (error) {
        log('under way', error);
        return false;
      }
    },
    tasks: () => tasks,
  };
}
