import { formOf, removeFile, startWebPrinter, type WebPrinter, type WebPrinterOptions } from './web.js';

interface Options extends WebPrinterOptions {
  /** Milliseconds until the printer answers a stop. It finishes the command that is running first. */
  answersStop?: number;
  /** Whether the printer is still heating. A stop has no effect then. */
  heats?: boolean;
  /** The waiting files of a printer with a queue. A file that is sent while it prints is added here. */
  queue?: string[];
  /** Whether the printer is switched off, although the computer that controls it is on. */
  off?: boolean;
}

/** Stands in for a Klipper printer with Moonraker. Its options can be changed while it runs. */
export function startMoonraker(options: Options = {}): Promise<WebPrinter> {
  return startWebPrinter(
    options,
    ({ key }, { headers, path }) =>
      headers['x-api-key'] === key || path.startsWith('/webcam/') ? undefined : { status: 401 },
    (printer, asked) => {
      const { machine, unplugged, camera } = printer;
      switch (`${asked.method} ${asked.path.split('?')[0]}`) {
        case 'GET /server/info':
          return { body: { result: { klippy_state: unplugged ? 'disconnected' : 'ready' } } };
        case 'GET /server/webcams/list':
          return {
            body: {
              result: { webcams: [{ snapshot_url: `http://127.0.0.1:${camera.port}/?action=snapshot` }] },
            },
          };
        case 'GET /printer/objects/query':
          return unplugged
            ? { status: 503 }
            : { body: { result: { status: objects(printer, asked.path, options) } } };
        case 'POST /printer/print/cancel':
          if (unplugged) return { status: 503 };
          if (machine.busy && !options.heats) machine.end('cancelled');
          return { after: options.answersStop, body: { result: 'ok' } };
        case 'GET /server/job_queue/status':
          return {
            body: { result: { queued_jobs: (options.queue ?? []).map((filename) => ({ filename })) } },
          };
        case 'GET /server/files/directory':
          return { body: { result: { disk_usage: { free: printer.full ? 4096 : 2 ** 33 } } } };
        case 'POST /server/files/upload': {
          const form = formOf(asked);
          if (form?.fields.root !== 'gcodes') return { status: 400 };
          const { fields, file } = form;
          if (printer.full) return { status: 500 };
          if (machine.busy && machine.file === file.name) return { status: 403 };
          printer.files.set(file.name, file.bytes);
          const started = fields.print === 'true' && !machine.busy && !unplugged;
          if (started) machine.start(file.name);
          const queued = options.queue !== undefined && fields.print === 'true' && !started;
          if (queued) options.queue!.push(file.name);
          return {
            status: 201,
            body: {
              item: { path: file.name, root: 'gcodes' },
              print_started: started,
              print_queued: queued,
              action: 'create_file',
            },
          };
        }
      }
      if (asked.method === 'DELETE' && asked.path.startsWith('/server/files/gcodes/'))
        return removeFile(printer, asked, 403);
      return undefined;
    },
  );
}

/** Returns only the requested objects, as Klipper does. */
function objects({ machine }: WebPrinter, path: string, { off }: Options) {
  const { busy, hot, state, progress, secondsLeft } = machine;
  const names = { idle: 'standby', done: 'complete', fault: 'paused' } as Record<string, string>;
  const heat = (target: number) => ({ temperature: hot ? target : 22.4, target: hot ? target : 0 });
  const all: Record<string, object> = {
    webhooks: { state: off || state === 'fault' ? 'shutdown' : 'ready' },
    print_stats: {
      state: names[state] ?? state,
      filename: machine.file ?? '',
      print_duration: busy ? (secondsLeft * progress) / (1 - progress) : 0,
    },
    virtual_sdcard: { progress },
    extruder: heat(210),
    heater_bed: heat(60),
  };
  const requested = path.split('?')[1].split('&');
  return Object.fromEntries(Object.entries(all).filter(([name]) => requested.includes(name)));
}
