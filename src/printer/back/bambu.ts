import { fields, text } from '../../base/core/read.js';
import type { PrinterState, PrinterStatus } from '../core/channels.js';
import { PRINTERS } from '../core/tables.js';
import { bambuCamera } from './bambu_camera.js';
import { statusOf } from '../core/status.js';
import { fileName, reading, type Link, type PrinterFamily, type Sending } from './family.js';
import { ftpsRemove, ftpsUpload } from './ftps.js';
import { LIM } from './limits.js';
import { bambuMqtt, type Broker, type Report } from './mqtt.js';
import { plateToPrint } from './sliced_file.js';
import { UserError } from './user_error.js';

/** Always these, whatever port the printer was saved with. */
const ports = { files: 990, messages: 8883, camera: 6000 };
/** For stand-ins, which can't have these: "10990,18883,16000". */
export function usePorts(given = ''): void {
  const [files, messages, camera] = given.split(',').map(Number);
  if (camera) Object.assign(ports, { files, messages, camera });
}

function talk<T>({ target, secret, printer }: Link, operation: (broker: Broker) => Promise<T>): Promise<T> {
  const login = { code: secret, serial: printer.serial ?? '' };
  return bambuMqtt(target, ports.messages, login, operation);
}

/** Everything the printer knows of itself. In between, some models only report what changed. */
async function fullReport({ publish, report }: Broker): Promise<Report> {
  publish({ pushing: { sequence_id: '1', command: 'pushall', version: 1, push_target: 1 } });
  const state = ({ gcode_state }: Report) => typeof gcode_state === 'string';
  const found =
    (await report((print) => state(print) && 'nozzle_temper' in print, 10_000)) ?? (await report(state, 0));
  if (!found)
    throw new UserError(
      // It also says nothing to who asks for another printer's.
      "The printer didn't send its status. Is LAN mode on? If it is, check the serial number (on the printer: Settings > Device).",
      { code: 'TIMEOUT' },
    );
  return found;
}

/** A printer repeats each command with what came of it. */
const answers = (command: string) => (print: Report) =>
  print.command === command && (typeof print.result === 'string' || Boolean(print.err_code));
const agreed = ({ result, err_code }: Report) => /^success$/i.test(text(result)) && !err_code;

const statusNow = async (broker: Broker) => bambuStatus(await fullReport(broker));

async function start(link: Link, { name, commit, isFree }: Sending, plate: string): Promise<boolean> {
  return talk(link, async (broker) => {
    // A printer that is printing would take the command, say yes and go on with its own.
    if (!isFree(await statusNow(broker))) return false;
    commit();
    broker.publish({
      print: {
        sequence_id: '2',
        command: 'project_file',
        param: plate,
        subtask_name: name.replace(/(\.gcode)?\.3mf$/i, ''),
        // With two slashes some models say yes and never start.
        url: `ftp:///${name}`,
        file: name,
        bed_type: 'auto',
        timelapse: false,
        bed_leveling: true,
        flow_cali: false,
        vibration_cali: true,
        layer_inspect: false,
        // True stops a printer that has none.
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
    const came = await broker.report((print) => answer(print) || begun(print), LIM.requestMs);
    if (!came || (answer(came) && !agreed(came)))
      throw new UserError(
        "The file is on the printer, but it didn't say it started. Check the printer's screen (newer firmware needs Developer mode turned on to start prints from other apps).",
        { code: 'DEVELOPER' },
      );
    return true;
  });
}

export const bambu: PrinterFamily = {
  status: (link) => talk(link, statusNow),

  async send(link, sending) {
    const starting = sending.start && sending.isFree(await talk(link, statusNow));
    // Slicing others meanwhile may clear the file away before all of it has arrived.
    const plate = starting && plateToPrint(sending.file);
    await ftpsUpload(link.target, ports.files, link.secret, sending);
    return { started: plate !== false && (await start(link, sending, plate)) };
  },

  remove: ({ target, secret }, removing) => ftpsRemove(target, ports.files, secret, removing),

  stop: (link) =>
    talk(link, async (broker) => {
      broker.publish({ print: { sequence_id: '3', command: 'stop', param: '' } });
      const came = await broker.report(answers('stop'), LIM.requestMs);
      // It may have stopped without a word, or never heard of it.
      if (!came && (await statusNow(broker)).printing)
        throw new UserError("The printer didn't say that it stopped. Check the printer's screen.", {
          code: 'TIMEOUT',
        });
      if (came && !agreed(came))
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
/** "The owner stopped it", on the printer or from an app. */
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
