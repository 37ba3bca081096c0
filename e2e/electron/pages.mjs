// Each function plays one run of the application: what the page does and what the system does.

/** The owner sets Pelmora up, changes something, and Windows shuts down. */
export async function firstStart(plm, { window }) {
  const found = plm.state.load();
  await plm.keys.set('anthropic', 'sk-ant-test');
  // The second time, the setting is saved again unchanged, together with other settings.
  for (let i = 0; i < 2; i++) await plm.prefs.set({ trayOnClose: true, startAtLogin: true });
  plm.state.onLastSave(() => plm.state.saveNow(JSON.stringify({ from: 'the last moment' })));
  window.emit('query-session-end', {});
  return { found, research: await plm.z48.call('z48:research:status') };
}

/** The system has started Pelmora, and the owner restarts it from Settings. */
export async function restart(plm) {
  const found = { ...plm.state.load(), keys: await plm.keys.status() };
  await plm.sync.restart();
  return found;
}

/** The owner quits from a Mac's Dock while an agent is working, then closes the full-screen window. */
export async function dock(plm, { window, app }) {
  await plm.state.noteUnderWay({ tasks: [{ task: 'Quote the oak shelf.' }] });
  app.quit();
  await new Promise((done) => setTimeout(done, 100));
  window.setFullScreen(true);
  window.close();
  await plm.state.noteUnderWay({});
}

/** On a Mac, the installer closes the windows before it asks the application to quit. */
export function update(_plm, { autoUpdater }) {
  autoUpdater.quitAndInstall();
}
