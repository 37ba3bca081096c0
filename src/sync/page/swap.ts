/** What the owner last asked for: changes may come in even while Settings is open. */
let wanted: 'no' | 'unless typing' | 'yes' = 'no';
/** Something was typed in Settings, which loading another office would lose. */
let typed = false;

const settings = document.getElementById('settings')!;
settings.addEventListener('input', ({ target }) => {
  if (!(target as Element).closest('#syncSet')) typed = true;
});

/** Runs a call that may bring another office, and lets that one in meanwhile. */
export async function letIn<T>(how: 'unless typing' | 'yes', call: () => Promise<T>): Promise<T> {
  wanted = how;
  try {
    return await call();
  } finally {
    wanted = 'no';
  }
}

function canSwap(): boolean {
  const inSettings = settings.checkVisibility();
  if (!inSettings) typed = false;
  if (inSettings && (wanted === 'no' || (wanted === 'unless typing' && typed))) return false;
  return !PLM_SYNC.busy();
}

plm.sync.onOffice(({ id }) => void answer(id));

/** Sync has put together a new office and asks whether it may replace the one on screen. */
async function answer(id: number): Promise<void> {
  if (!canSwap() || !(await PLM_SYNC.prepare())) {
    await plm.sync.officeReady(id, false);
    return;
  }
  // What changed since the office was written would be lost.
  const ready = !PLM_SYNC.dirty() && canSwap();
  const result = await plm.sync.officeReady(id, ready).catch(() => 'gone');
  if (result === 'applied') PLM_SYNC.reload();
  else PLM_SYNC.release();
}
