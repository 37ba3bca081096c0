import { $, h } from '../../../base/page/dom.js';
import { say } from '../../../base/page/kit/controls.js';

/** The message line and the two update buttons of Settings → App. Settings puts them into its page. */
export const appLine = h('p.message#updMsg', { role: 'status' });
export const checkButton = h(
  'button.btn#updCheck',
  { type: 'button', onclick: () => void check() },
  'Check for updates',
);
export const restartButton = h(
  'button.btn#updRestart',
  { type: 'button', hidden: true, onclick: restart },
  'Restart to update',
);

/** The version that is downloaded and waits for a restart, or ''. */
let ready = '';
/** Whether the line shows a message about updates, which a newer one may replace. */
let aboutUpdates = false;

/** Shows a message that isn't about updates in `appLine`. */
export function sayInApp(message: string, isError = false): void {
  aboutUpdates = false;
  write(message, isError);
}

function write(message: string, isError = false): void {
  say(appLine, message, isError ? 'bad' : '');
}

function sayReady(version: string): void {
  aboutUpdates = true;
  write(`Version ${version} is ready. Click "Restart to update" to install it.`);
  restartButton.hidden = false;
}

async function check(): Promise<void> {
  aboutUpdates = true;
  write('Checking…');
  checkButton.setAttribute('aria-busy', 'true');
  const answer = await plm.app.checkUpdate().catch(() => ({
    state: 'error' as const,
    version: '',
    error: "Pelmora couldn't check for updates. Try again.",
  }));
  checkButton.removeAttribute('aria-busy');
  const { state, version = '', error = '' } = answer;
  if (state === 'ready' || (state === 'downloading' && ready)) sayReady(ready || version);
  else if (state === 'latest') write(`You're on the latest version (${version}).`);
  else if (state === 'downloading')
    write(`Version ${version} is downloading. A "Restart to update" button appears when it's ready.`);
  else if (state === 'dev') write('Updates only run in the installed app.');
  else write(error, state === 'error');
}

/** The back end asks the owner first if a restart would lose work. */
function restart(): void {
  void plm.app.installUpdate();
}

$('#updateBtn').addEventListener('click', restart);
plm.app.onUpdateReady((version) => {
  ready = version;
  $('#updateText').textContent = 'Update ready ';
  $('#update').title = `Version ${version} is ready. Restart Pelmora to install it.`;
  $('#update').hidden = false;
  if (aboutUpdates) sayReady(version);
  else restartButton.hidden = false;
});
