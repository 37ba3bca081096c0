import { parentPort, workerData } from 'node:worker_threads';
import type { Marks } from '../core/records.js';
import { compareNow } from './compare.js';
import type { Source } from './data_files.js';

const { source, there } = workerData as { source: Source; there: ReadonlyMap<string, Marks> };
parentPort!.postMessage(compareNow(source, there));
