const always = [
  'PATH|HOME|USER|LOGNAME|LANG|LANGUAGE|LC_[A-Z]+|TZ|TMPDIR|TEMP|TMP',
  // Where Linux systems of their own kind keep libraries and graphics drivers.
  'LD_LIBRARY_PATH|LIBGL_[A-Z_]+|GBM_BACKENDS_PATH|__EGL_[A-Z_]+|VK_[A-Z_]+|MESA_[A-Z_]+',
  'SystemRoot|SystemDrive|windir|ComSpec|PATHEXT|OS|NUMBER_OF_PROCESSORS|PROCESSOR_[A-Z0-9_]+',
  'USERNAME|USERPROFILE|HOMEDRIVE|HOMEPATH|APPDATA|LOCALAPPDATA|ProgramData|ALLUSERSPROFILE|PUBLIC',
  '(?:Common)?Program(?:Files|W6432)(?:\\(x86\\))?',
];

/**
 * What programs that work for us need of the owner's variables, among which stand keys and passwords, too.
 * `more`: further names, as patterns. Windows writes them in any case.
 */
export function programEnv(outer: NodeJS.ProcessEnv = process.env, ...more: string[]): NodeJS.ProcessEnv {
  const needed = new RegExp(`^(?:${[...always, ...more].join('|')})$`, 'i');
  return Object.fromEntries(Object.entries(outer).filter(([name]) => needed.test(name)));
}
