/** This must be the id in the package's manifest. */
const STARTUP_TASK_ID = 'PelmoraStartup';

export function taskKey(family: string): string {
  return `HKCU\\Software\\Classes\\Local Settings\\Software\\Microsoft\\Windows\\CurrentVersion\\AppModel\\SystemAppData\\${family}\\${STARTUP_TASK_ID}`;
}

/** Whether the owner, or their company, has turned the startup task on. Null if the text doesn't say. */
export function parseTaskState(text: string): boolean | null {
  const state = /^\s*State\s+REG_DWORD\s+0x([\da-f]{1,8})\s*$/im.exec(text);
  return state && [2, 4].includes(Number.parseInt(state[1]!, 16));
}

export function parseSeconds(text: string): number | null {
  const seconds = text.trim();
  return /^\d{1,10}$/.test(seconds) ? Number(seconds) : null;
}
