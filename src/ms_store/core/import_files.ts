import type { DataFile } from '../../base/core/data_file.js';
import { DATA_FILES } from '../../shell/core/data_files.js';

/**
 * The files of an office, in the order in which they are copied. Those that belong to one installation aren't copied.
 */
export const FILES: readonly DataFile[] = DATA_FILES.filter((file: DataFile) => !file.stays);

const MiB = 1024 * 1024;

export const PHOTOS = {
  folder: 'Library photos',
  name: /^(?:[\da-f]{64}|[\da-f]{24})\.(?:png|jpg)$/,
  largest: 40 * MiB,
  most: 20_000,
  mostBytes: 4096 * MiB,
};
