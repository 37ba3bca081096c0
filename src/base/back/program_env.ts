const ALWAYS = [
  'PATH|HOME|USER|LOGNAME|LANG|LANGUAGE|LC_[A-Z]+|TZ|TMPDIR|TEMP|TMP',
  // Where some unusual Linux systems keep their libraries and graphics drivers.
  'LD_LIBRARY_PATH|LIBGL_[A-Z_]+|GBM_BACKENDS_PATH|__EGL_[A-Z_]+|VK_[A-Z_]+|MESA_[A-Z_]+',
  'SystemRoot|SystemDrive|windir|ComSpec|PATHEXT|OS|NUMBER_OF_PROCESSORS|PROCESSOR_[A-Z0-9_]+',
  'USERNAME|USERPROFILE|HOMEDRIVE|HOMEPATH|APPDATA|LOCALAPPDATA|ProgramData|ALLUSERSPROFILE|PUBLIC',
  '(?:Common)?Program(?:Files|W6432)(?:\\(x86\\))?',
];

/**
 * The environment variables for a program that we start. All others are left out, because they may hold keys and
 * passwords. `more` are patterns of further names. Upper and lower case don't matter, as on Windows.
 */
export function programEnv(outer: NodeJS.ProcessEnv = process.env, ...more: string[]): NodeJS.ProcessEnv {
  const needed = new RegExp(`^(?:${[...ALWAYS, ...more].join('|')})$`, 'i');
  return Object.fromEntries(Object.entries(outer).filter(([name]) => needed.test(name)));
}
