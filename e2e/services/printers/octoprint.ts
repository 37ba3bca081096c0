import {
  formOf,
  jsonOf,
  removeFile,
  startWebPrinter,
  type WebPrinter,
  type WebPrinterOptions,
} from './web.js';

/** Stands in for OctoPrint with a connected printer. It is as strict as the real one. */
export function startOctoPrint(options: WebPrinterOptions = {}): Promise<WebPrinter> {
  return startWebPrinter(
    options,
    ({ key }, { method, path, headers }) => {
      if (headers['x-api-key'] === key || !path.startsWith('/api/')) return undefined;
      return method === 'GET' ? { status: 403 } : { status: 400, body: { error: 'CSRF validation failed' } };
    },
    (printer, asked) => {
      const { machine, unplugged, camera } = printer;
      switch (`${asked.method} ${asked.path}`) {
        case 'GET /api/version':
          return { body: { api: '0.1', server: '2.1.0', text: 'OctoPrint 2.1.0' } };
        case 'GET /api/printer':
          return unplugged || machine.state === 'fault' ? { status: 409 } : { body: printerOf(printer) };
        case 'GET /api/job':
          return { body: jobOf(printer) };
        case 'GET /api/settings':
          return { body: { webcam: { snapshotUrl: `http://localhost:${camera.port}/?action=snapshot` } } };
        case 'POST /api/job':
          if (jsonOf(asked).command !== 'cancel' || asked.headers['content-type'] !== 'application/json')
            return { status: 400 };
          if (!machine.busy) return { status: 409 };
          machine.end('cancelled');
          return { status: 204 };
        case 'POST /api/files/local': {
          const form = formOf(asked);
          if (!form) return { status: 400 };
          const { fields, file } = form;
          if (!/\.g(code|co)?$/i.test(file.name)) return { status: 415 };
          if (printer.full) return { status: 507 };
          if (machine.busy && machine.file === file.name) return { status: 409 };
          printer.files.set(file.name, file.bytes);
          // The status is 201 whether the print starts or not.
          const effectivePrint = fields.print === 'true' && !machine.busy && !unplugged;
          if (effectivePrint) machine.start(file.name);
          const effects = !printer.old && { effectivePrint, effectiveSelect: effectivePrint };
          return { status: 201, body: { done: true, ...effects } };
        }
      }
      if (asked.method === 'DELETE' && asked.path.startsWith('/api/files/local/'))
        return removeFile(printer, asked, 409);
      return undefined;
    },
  );
}

function printerOf({ machine }: WebPrinter) {
  const { busy, state, hot } = machine;
  const heat = (target: number) => ({ actual: hot ? target : 22.4, target: hot ? target : 0, offset: 0 });
  return {
    temperature: { tool0: heat(210), bed: heat(60) },
    state: {
      text: busy ? 'Printing' : 'Operational',
      // OctoPrint also sets `printing` while the print is paused.
      flags: {
        operational: true,
        printing: busy,
        paused: state === 'paused',
        pausing: false,
        ready: !busy,
        error: false,
      },
    },
  };
}

function jobOf({ machine, unplugged }: WebPrinter) {
  const { state, file, busy } = machine;
  const known = busy || state === 'done';
  return {
    job: { file: { name: file } },
    progress: {
      completion: known ? machine.progress * 100 : null,
      printTimeLeft: busy ? Math.round(machine.secondsLeft) : null,
    },
    state: unplugged
      ? 'Offline'
      : state === 'fault'
        ? 'Offline after error'
        : busy
          ? 'Printing'
          : 'Operational',
  };
}
