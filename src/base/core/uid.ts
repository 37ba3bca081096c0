/**
 * Random lower-case letters and digits for ids, such as those of results, jobs and schedules. They can be guessed, so
 * never use them as a secret.
 */
export function uid(length = 8): string {
  let id = '';
  while (id.length < length) id += Math.floor(Math.random() * 36).toString(36);
  return id;
}
