import { scrubSecrets } from '../../base/core/scrub_secrets.js';
import { escaped } from './scrub_env.js';
import { scrubAddresses, scrubEmails, scrubHosts, scrubLinks } from './scrub_hosts.js';

interface Person {
  home: string;
  user: string;
  mac: boolean;
}

const NAME = '[^\\\\/\\n\\r"\'<>|:*?]+';
const EXTENSIONS = 'png|jpe?g|webp|gif|heic|avif|svg|pdf|docx?|txt|csv|mp4|mov|stl|3mf|obj|glb|b?gcode';
const IN_FOLDER = `(?<=[\\\\/])(?<!<model>[\\\\/]{1,4})(?:[^\\\\/\\n\\r"'<>|:*?]|(?<=\\p{L})'(?=\\p{L})){1,200}?`;
const ALONE = `(?<![^\\s"'(])[^\\s\\\\/"'<>|:*?]{1,200}`;
/**
 * Matches file names, which may contain the name of a customer. Files in a model's folder are left alone, because
 * Pelmora names them.
 */
const FILE = new RegExp(`(?:${IN_FOLDER}|${ALONE})\\.(${EXTENSIONS})(?!\\w)`, 'giu');

/**
 * Removes everything private from a support report: keys, e-mail and network addresses, the home folder, the user
 * name, and names made from a task or a photo.
 */
export function redact(given: string, { home, user, mac }: Person): string {
  let text = scrubAddresses(scrubHosts(scrubEmails(scrubLinks(scrubSecrets(given)))));
  if (home.length > 3)
    for (const form of [home.replaceAll('\\', '\\\\'), home, home.replaceAll('\\', '/')])
      text = text.replace(new RegExp(escaped(form), 'gi'), () => (mac ? '~' : '%USERPROFILE%'));
  if (user.length > 1)
    text = text.replace(
      new RegExp(`([\\\\/]Users[\\\\/]+)${escaped(user)}(?=[\\\\/"'\\s]|$)`, 'gi'),
      '$1<user>',
    );
  return text
    .replace(new RegExp(`(Models[\\\\/]+)${NAME}`, 'g'), '$1<model>')
    .replace(new RegExp(`(Library photos[\\\\/]+)${NAME}`, 'gi'), '$1<photo>')
    .replace(FILE, '<file>.$1');
}
