/** If Pelmora ends with this exit code, the script that started it (build/launch.ts) starts it again. */
export const RESTART_CODE = 88;
