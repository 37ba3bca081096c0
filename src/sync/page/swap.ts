/**
 * Whether a new office may be loaded while Settings is open. That's only allowed during a call that the owner
 * started there.
 */
let allowed: 'no' | 'unless typing' | 'yes' = 'no';
/** Whether something was typed in Settings that would be lost by loading another office. */
let hasTyped = false;

const settings = document.getElementById('settings')!;
settings.addEventListener('input', ({ target }) => {
  if (!(target as Element).closest('#syncSet')) hasTyped = true;
});

/** Runs a call that may bring in a new office, and allows loading it meanwhile although Settings is open. */
export async function allowLoading<T>(how: 'unless typing' | 'yes', call: () => Promise<T>): Promise<T> {
  allowed = how;
  try {
    return await call();
  } finally {
    allowed = 'no';
  }
}

function canSwap(): boolean {
  const inSettings = settings.checkVisibility();
  if (!inSettings) hasTyped = false;
  if (inSettings && (allowed === 'no' || (allowed === 'unless typing' && hasTyped))) return false;
  return !PLM_SYNC.busy();
}

plm.sync.onOffice(({ id }) => void answer(id));

/** Sync has merged a new office, and asks whether it may replace the one on screen. */
async function answer(id: number): Promise<void> {
  if (!canSwap() || !(await PLM_SYNC.prepare())) {
    await plm.sync.officeReady(id, false);
    return;
  }
  // `prepare` has saved the office, but anything that changed since then would be lost.
  const ready = !PLM_SYNC.dirty() && canSwap();
  const result = await plm.sync.officeReady(id, ready).catch(() => 'gone');
  if (result === 'applied') PLM_SYNC.reload();
  else PLM_SYNC.release();
}
