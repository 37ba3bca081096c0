/** The longest waits and the largest files and answers of the printer module. Times in milliseconds, sizes in bytes. */
export const LIM = {
  connectMs: 5000,
  requestMs: 15_000,
  lookupMs: 5000,
  /** A transfer ends when nothing has moved for this long. */
  stallMs: 60_000,
  uploadMs: 30 * 60_000,
  sliceMs: 15 * 60_000,
  json: 2 ** 20,
  image: 5 * 2 ** 20,
  /** A sliced file. */
  upload: 2 ** 30,
  /** The model that a slicer gets. */
  model: 2 ** 29,
  /** A slicer's output, kept to explain a failure. */
  log: 2 ** 18,
  printers: 10,
  reply: 8192,
  mqtt: 2 * 2 ** 20,
};
