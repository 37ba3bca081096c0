import { isRecord } from '../core/result.js';

export function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    // The process exists but belongs to another user.
    return isRecord(error) && error.code === 'EPERM';
  }
}
