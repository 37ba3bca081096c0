/** Random lower-case letters and digits: names for results, jobs and schedules, never a secret. */
export function uid(length = 8): string {
  let id = '';
  while (id.length < length) id += Math.floor(Math.random() * 36).toString(36);
  return id;
}
