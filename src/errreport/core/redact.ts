import { scrubSecrets } from '../../base/core/scrub_secrets.js';
import { escaped } from './scrub_env.js';

interface Person {
  home: string;
  user: string;
  mac: boolean;
}

const NAME = '[^\\\\/\\n\\r"\'<>|:*?]+';

/** Makes the support report safe to send: no keys, no home folder, no user name, no name made from a task or a photo. */
export function redact(given: string, { home, user, mac }: Person): string {
  let text = scrubSecrets(given);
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
    .replace(new RegExp(`(Library photos[\\\\/]+)${NAME}`, 'gi'), '$1<photo>');
}
