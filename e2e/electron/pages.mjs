// What the page and the system do in one run.

/** The owner sets Pelmora up, changes something, and Windows shuts down. */
export async function firstStart(plm, { window }) {
  const found = plm.state.load();
  await plm.keys.set('anthropic', 'sk-ant-test');
  // Once by choice, and once with the rest of the settings.
  for (let i = 0; i < 2; i++) await plm.prefs.set({ trayOnClose: true, startAtLogin: true });
  plm.state.onLastSave(() => plm.state.saveNow(JSON.stringify({ from: 'the last moment' })));
  window.emit('query-session-end', {});
  return { found, research: await plm.z48.call('z48:research:status') };
}

/** The system started Pelmora, and the owner restarts it from Settings. */
export async function restart(plm) {
  const found = { ...plm.state.load(), keys: await plm.keys.status() };
  await plm.sync.restart();
  return found;
}

/** A Mac's Dock asks to quit while an agent works; the owner then closes the window, which fills the screen. */
export async function dock(plm, { window, app }) {
  await plm.state.noteUnderWay({ tasks: [{ task: 'Quote the oak shelf.' }] });
  app.quit();
  await new Promise((done) => setTimeout(done, 100));
  window.setFullScreen(true);
  window.close();
  await plm.state.noteUnderWay({});
}

/** The Mac's installer closes the windows before it asks to quit. */
export function update(_plm, { autoUpdater }) {
  autoUpdater.quitAndInstall();
}
