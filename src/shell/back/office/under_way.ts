import type { Log } from '../../../base/back/context.js';
import type { DataFolder } from '../../../base/back/data_folder.js';
import { fields, list } from '../../../base/core/read.js';
import type { Fields } from '../../../base/core/result.js';

/** Not part of the office: another computer or a restored backup mustn't take this one's work for its own. */
const FILE = 'under_way.json';

/** The page's note of its work, which outlives the page. */
export interface UnderWayFile {
  read: () => Fields;
  /** False when it wasn't kept. */
  write: (now: unknown) => boolean;
  /** How many tasks agents have now. */
  tasks: () => number;
}

export function openUnderWay(data: Pick<DataFolder, 'readJSON' | 'writeJSON'>, log: Log): UnderWayFile {
  let tasks = 0;
  return {
    read: () => fields(data.readJSON<unknown>(FILE, {})),
    write(now) {
      tasks = list(fields(now).tasks).length;
      try {
        data.writeJSON(FILE, fields(now));
        return true;
      } catch (error) {
        log('under way', error);
        return false;
      }
    },
    tasks: () => tasks,
  };
}
