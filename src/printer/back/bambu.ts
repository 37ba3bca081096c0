import { fields, text } from '../../base/core/read.js';
import type { PrinterState, PrinterStatus } from '../core/channels.js';
import { PRINTERS } from '../core/tables.js';
import { bambuCamera } from './bambu_camera.js';
import { statusOf } from '../core/status.js';
import { fileName, reading, type Link, type PrinterDriver, type Sending } from './driver.js';
import { ftpsRemove, ftpsUpload } from './ftps.js';
import { LIM } from './limits.js';
import { bambuMqtt, type Broker, type Report } from './mqtt.js';
import { plateToPrint } from './sliced_file.js';
import { UserError } from './user_error.js';

/** Bambu Lab printers always use these ports, even if the owner typed another one. */
const ports = { files: 990, messages: 8883, camera: 6000 };
/** For the stand-in printers of tests and the demo, which can't use those ports. `given` is like "10990,18883,16000". */
export function usePorts(given = ''): void {
  const [files, messages, camera] = given.split(',').map(Number);
  if (camera) Object.assign(ports, { files, messages, camera });
}

function talk<T>({ target, secret, printer }: Link, operation: (broker: Broker) => Promise<T>): Promise<T> {
  const login = { code: secret, serial: printer.serial ?? '' };
  return bambuMqtt(target, ports.messages, login, operation);
}

/** Asks the printer for all that it knows. The reports that some models send by themselves only hold what changed. */
async function fullReport({ publish, report }: Broker): Promise<Report> {
  publish({ pushing: { sequence_id: '1', command: 'pushall', version: 1, push_target: 1 } });
  const state = ({ gcode_state }: Report) => typeof gcode_state === 'string';
  const found =
    (await report((print) => state(print) && 'nozzle_temper' in print, 10_000)) ?? (await report(state, 0));
  if (!found)
    throw new UserError(
      // The printer also stays silent when the serial number is another printer's.
      "The printer didn't send its status. Is LAN mode on? If it is, check the serial number (on the printer: Settings > Device).",
      { code: 'TIMEOUT' },
    );
  return found;
}

/** Finds the answer to a command: the printer repeats the command and adds a result. */
const answers = (command: string) => (print: Report) =>
  print.command === command && (typeof print.result === 'string' || Boolean(print.err_code));
const agreed = ({ result, err_code }: Report) => /^success$/i.test(text(result)) && !err_code;

const statusNow = async (broker: Broker) => bambuStatus(await fullReport(broker));

async function start(
  link: Link,
  { nameOnPrinter, commit, isFree }: Sending,
  plate: string,
): Promise<boolean> {
  return talk(link, async (broker) => {
    // A printer that is already printing would answer "success" and then ignore the command.
    if (!isFree(await statusNow(broker))) return false;
    commit();
    broker.publish({
      print: {
        sequence_id: '2',
        command: 'project_file',
        param: plate,
        subtask_name: nameOnPrinter.replace(/(\.gcode)?\.3mf$/i, ''),
        // Three slashes: with two, some models answer "success" and never start.
        url: `ftp:///${nameOnPrinter}`,
        file: nameOnPrinter,
        bed_type: 'auto',
        timelapse: false,
        bed_leveling: true,
        flow_cali: false,
        vibration_cali: true,
        layer_inspect: false,
        // The AMS is a filament changer. With `true`, a printer that has none stops.
        use_ams: false,
        ams_mapping: [],
        profile_id: '0',
        project_id: '0',
        subtask_id: '0',
        task_id: '0',
      },
    });
    const answer = answers('project_file');
    const begun = ({ gcode_state }: Report) => /^(prepare|slicing|running)$/i.test(text(gcode_state));
    const reply = await broker.report((print) => answer(print) || begun(print), LIM.requestMs);
    if (!reply || (answer(reply) && !agreed(reply)))
      throw new UserError(
        "The file is on the printer, but it didn't say it started. Check the printer's screen (newer firmware needs Developer mode turned on to start prints from other apps).",
        { code: 'DEVELOPER' },
      );
    return true;
  });
}

export const bambu: PrinterDriver = {
  status: (link) => talk(link, statusNow),

  async send(link, sending) {
    const starting = sending.start && sending.isFree(await talk(link, statusNow));
    // Read this before the upload: if the owner slices more models meanwhile, the oldest print files are deleted.
    const plate = starting && plateToPrint(sending.file);
    await ftpsUpload(link.target, ports.files, link.secret, sending);
    return { started: plate !== false && (await start(link, sending, plate)) };
  },

  remove: ({ target, secret }, removing) => ftpsRemove(target, ports.files, secret, removing),

  stop: (link) =>
    talk(link, async (broker) => {
      broker.publish({ print: { sequence_id: '3', command: 'stop', param: '' } });
      const reply = await broker.report(answers('stop'), LIM.requestMs);
      // Without a reply, it may have stopped all the same, or never have got the command.
      if (!reply && (await statusNow(broker)).printing)
        throw new UserError("The printer didn't say that it stopped. Check the printer's screen.", {
          code: 'TIMEOUT',
        });
      if (reply && !agreed(reply))
        throw new UserError(
          "The printer didn't let Pelmora stop the print. Stop it on the printer's screen (newer firmware needs Developer mode turned on for other apps).",
          { code: 'DEVELOPER' },
        );
    }),

  async picture({ target, secret, printer }) {
    const model = PRINTERS[printer.model];
    if (model?.family === 'bambu' && !model.cam)
      throw new UserError("This printer's camera only streams to Bambu's own apps.");
    return bambuCamera(target, ports.camera, secret);
  },
};

const STATES: Record<string, PrinterState | undefined> = {
  '': 'Ready',
  IDLE: 'Ready',
  PREPARE: 'Getting ready',
  SLICING: 'Getting ready',
  RUNNING: 'Printing',
  PAUSE: 'Paused',
  FINISH: 'Finished',
  FAILED: 'Stopped with a problem',
};
/** The `print_error` of a print that the owner stopped on the printer or from an app. It isn't a fault. */
const BY_OWNER = 0x0300_400c;

export function bambuStatus(report: unknown): PrinterStatus {
  const print = fields(report);
  const word = text(print.gcode_state).toUpperCase();
  const known = Object.hasOwn(STATES, word) ? STATES[word]! : 'Busy';
  const state = word === 'FAILED' && print.print_error === BY_OWNER ? 'Stopped' : known;
  return statusOf(state, {
    printing: ['Getting ready', 'Printing', 'Paused'].includes(state),
    progress: reading(print.mc_percent),
    minutesLeft: reading(print.mc_remaining_time),
    file: fileName(print.subtask_name),
    nozzle: reading(print.nozzle_temper),
    nozzleTarget: reading(print.nozzle_target_temper),
    bed: reading(print.bed_temper),
    bedTarget: reading(print.bed_target_temper),
    layer: reading(print.layer_num),
    layers: reading(print.total_layer_num),
  });
}
