import { sysText } from '../../base/core/system_words.js';
import { randomBytes } from 'node:crypto';
import { isIPv6 } from 'node:net';
import type { ModuleContext } from '../../base/back/context.js';
import { words } from '../../base/back/platform.js';
import { freeName } from '../../base/core/free_name.js';
import { everyField, fields, list, text } from '../../base/core/read.js';
import { copied } from '../../base/core/unseen.js';
import { isRecord } from '../../base/core/result.js';
import type { Size } from '../../models/core/model.js';
import {
  PRINTER_CHOSEN,
  PRINTERS_CHANGED,
  type PrinterKind,
  type PrinterView,
  type PrintPreset,
} from '../core/channels.js';
import {
  checkPlate,
  checkPreset,
  isIn,
  KINDS,
  OTHER,
  printerModel,
  PRINTERS,
  type PrinterModel,
} from '../core/tables.js';
import { parseAddress } from './address.js';
import { LIM } from './limits.js';
import { UserError } from './user_error.js';
import { SAVED_PRINTERS } from '../core/data.js';

/** A printer as printers.json holds it. */
export interface PrinterRecord {
  id: string;
  name: string;
  kind: PrinterKind;
  /** An id of PRINTERS. */
  model: string;
  /** The size that the owner measured, for a printer that isn't in PRINTERS (the model OTHER). */
  plate?: Size;
  host: string;
  /** Null when the owner typed none. */
  port: number | null;
  tls: boolean;
  /** The address as the owner sees it. */
  address: string;
  allowPublic: boolean;
  serial: string | null;
  /** The API key or access code, encrypted. */
  secret: string | null;
  /** The fingerprint of the trusted certificate. */
  fp: string | null;
  /** Null when the owner typed neither http:// nor https://. */
  scheme: 'https' | 'http' | null;
}

interface Saved {
  v: 1;
  printers: PrinterRecord[];
  preset?: unknown;
  /** The size that the owner measured last, for a printer that isn't in PRINTERS. */
  plate?: unknown;
  /** The id of the saved printer that was chosen last. */
  mine?: unknown;
}

type Context = Pick<ModuleContext, 'readJSON' | 'writeJSON' | 'seal' | 'toWin'>;

const GONE = "That printer isn't in your list anymore.";

/** The saved printers, and what was last chosen to slice with. */
export class SavedPrinters {
  constructor(private readonly ctx: Context) {}

  private read(): Saved {
    const found = fields(this.ctx.readJSON(SAVED_PRINTERS));
    const printers = list(found.printers).filter(
      (printer): printer is PrinterRecord =>
        isRecord(printer) && typeof printer.id === 'string' && isIn(KINDS, printer.kind),
    );
    return { ...(Array.isArray(found.printers) ? found : {}), v: 1, printers };
  }

  /** Reads, changes and writes without a pause in between, so that no other change is lost. */
  private change(edit: (saved: Saved) => void): void {
    const saved = this.read();
    edit(saved);
    this.ctx.writeJSON(SAVED_PRINTERS, saved);
  }

  list(): PrinterRecord[] {
    return this.read().printers;
  }

  find(id: unknown): PrinterRecord | undefined {
    return this.list().find((printer) => printer.id === id);
  }

  get(id: unknown): PrinterRecord {
    const found = this.find(id);
    if (!found) throw new UserError(GONE, { code: 'GONE' });
    return found;
  }

  update(id: string, fresh: Partial<PrinterRecord>): PrinterRecord {
    const next = { ...this.get(id), ...fresh };
    this.change(({ printers }) =>
      printers.splice(
        printers.findIndex((printer) => printer.id === id),
        1,
        next,
      ),
    );
    return next;
  }

  remove(id: unknown): boolean {
    if (!this.find(id)) return false;
    const { last, mine } = this.preset();
    this.change((saved) => {
      saved.printers = saved.printers.filter((printer) => printer.id !== id);
      // Models no longer have to fit the printer that was removed.
      if (mine === id && saved.printers.every(({ model }) => model !== last.printer))
        saved.preset = { ...last, printer: undefined };
    });
    this.sendPrinters();
    return true;
  }

  private sendPrinters(): void {
    // The owner's printer may have changed as well, or the size of its plate.
    this.sendChosen();
    this.ctx.toWin(
      PRINTERS_CHANGED,
      this.list().map((printer) => this.view(printer)),
    );
  }

  preset(): { last: PrintPreset; saved: boolean; plate: Size; mine: string | null } {
    const { preset, plate, mine, printers } = this.read();
    // Until the owner picks a printer, it is the first one that they saved.
    const printer = fields(preset).printer ?? printers[0]?.model;
    const last = checkPreset({ ...fields(preset), printer });
    const sameModel = printers.filter(({ model }) => model === printer);
    const own = sameModel.find(({ id }) => id === mine) ?? sameModel[0];
    return {
      last,
      saved: printer !== undefined,
      plate: checkPlate(own?.plate ?? plate),
      mine: own?.id ?? null,
    };
  }

  keepPreset(preset: PrintPreset): void {
    this.change((saved) => Object.assign(saved, { preset }));
    this.sendChosen();
  }

  /** `id` is an id in PRINTERS or that of a saved printer. `measured` is the size of its plate, for OTHER. */
  choose(id: string, measured?: Size): void {
    const { last } = this.preset();
    const own = this.find(id);
    const printer = own?.model ?? id;
    const plate = measured ?? own?.plate;
    this.change((saved) =>
      Object.assign(saved, { preset: { ...last, printer } }, own && { mine: id }, plate && { plate }),
    );
    const { mine } = this.preset();
    if (measured && mine && printer === OTHER) this.update(mine, { plate: measured });
    this.sendChosen();
  }

  private sendChosen(): void {
    const { last, saved, plate, mine } = this.preset();
    this.ctx.toWin(PRINTER_CHOSEN, { printer: saved ? last.printer : '', plate, mine });
  }

  /** `plate` only matters for OTHER. */
  model(id: string, plate = this.preset().plate): PrinterModel {
    return printerModel(id, plate);
  }

  /** All that the rest of Pelmora may know about a printer. */
  view(printer: PrinterRecord): PrinterView {
    const { id, name, kind, model, plate, address, tls, fp, allowPublic, secret, serial } = printer;
    return {
      id,
      name,
      kind,
      model,
      // The model can be missing from PRINTERS, if another version of Pelmora saved it.
      bed: isIn(PRINTERS, model) ? this.model(model, plate).bed : null,
      address,
      secure: Boolean(tls),
      trusted: Boolean(fp),
      fp: fp ? fp.slice(0, 23) : null,
      outside: Boolean(allowPublic),
      hasSecret: Boolean(secret),
      serial: serial ? `${serial.slice(0, 3)}…${serial.slice(-3)}` : null,
    };
  }

  /** Saves what the owner typed, as a new printer or over the one with its id. If it throws, nothing was saved. */
  save(given: unknown): PrinterRecord {
    const form = fields(given);
    const { kind } = form;
    if (!isIn(KINDS, kind)) throw new UserError('Pick what kind of printer it is.');
    const old = form.id ? this.get(form.id) : undefined;
    if (!old && this.list().length >= LIM.printers)
      throw new UserError(`You can keep up to ${LIM.printers} printers. Remove one first.`);

    const { host, port, tls: typedTls } = parseAddress(form.address);
    const secure = form.secure === true;
    const tls = kind === 'bambu' || (typedTls ?? secure);
    const allowPublic = form.outside === true;
    if (allowPublic && !tls)
      throw new UserError('Printers outside your home network need a secure (https) address.');
    const serial = kind === 'bambu' ? serialOf(form.serial, old) : null;

    const samePlace = old?.kind === kind && old.host === host && old.port === port && old.tls === tls;
    // A secret is never sent to another machine than the one it was typed for.
    const sameMachine = samePlace && old?.allowPublic === allowPublic && old.serial === serial;
    const kept = sameMachine ? (old?.secret ?? null) : null;
    const secret = this.sealed(kind, form.secret) ?? kept;
    if (!secret)
      needSecret(kind, old?.secret && (samePlace && old.serial !== serial ? 'serial number' : 'address'));

    const others = this.list().flatMap(({ id, name }) => (id === old?.id ? [] : name));
    const model = modelOf(kind, form.model);
    const shown = (isIPv6(host) ? `[${host}]` : host) + (port === null ? '' : `:${port}`);
    const http = tls ? 'https' : 'http';
    const printer: PrinterRecord = everyField({
      id: old?.id ?? `pr${randomBytes(6).toString('hex')}`,
      name: nameOf(form.name) || freeName(KINDS[kind].name.split(' ')[0], others),
      kind,
      model,
      plate: model === OTHER ? checkPlate(form.plate ?? old?.plate ?? this.preset().plate) : undefined,
      host,
      port,
      tls,
      address: kind !== 'bambu' && (typedTls !== null || tls) ? `${http}://${shown}` : shown,
      allowPublic,
      serial,
      secret,
      fp: samePlace ? (old?.fp ?? null) : null,
      scheme: typedTls === null && !secure ? null : http,
    });
    const { last, mine } = this.preset();
    this.change((saved) => {
      const at = saved.printers.findIndex(({ id }) => id === printer.id);
      if (at < 0) saved.printers.push(printer);
      else saved.printers[at] = printer;
      // The printer that the owner chose stays chosen, even if it turns out to be another model.
      if (mine === printer.id) saved.preset = { ...last, printer: model };
    });
    this.sendPrinters();
    return printer;
  }

  private sealed(kind: PrinterKind, typed: unknown): string | null {
    const secret = copied(typed);
    if (!secret) return null;
    if (kind === 'bambu' && !/^[a-z0-9]{6,32}$/i.test(secret))
      throw new UserError(
        'The access code is the 8 letters/numbers shown on the printer (Settings > Network).',
      );
    if (kind !== 'bambu' && !/^[\w.~-]{8,128}$/.test(secret))
      throw new UserError("That API key doesn't look right. Copy it again from the printer's settings.");
    if (!this.ctx.seal.available()) throw new UserError(words().printerVault);
    return Buffer.from(this.ctx.seal.seal(secret)).toString('base64');
  }

  /** Decrypts the secret, for a call to that very printer. Empty when it has none. */
  unseal({ secret }: PrinterRecord): string {
    if (!secret) return '';
    try {
      return this.ctx.seal.unseal(Buffer.from(secret, 'base64'));
    } catch {
      throw new UserError(
        this.ctx.seal.available()
          ? sysText`The saved code can't be read on this PC anymore. Edit the printer and type it again.`
          : words().printerVault,
      );
    }
  }
}

function nameOf(typed: unknown): string {
  return text(typed)
    .replace(/[\0-\x1f\x7f<>]/g, '')
    .trim()
    .slice(0, 40)
    .trim();
}

function modelOf(kind: PrinterKind, id: unknown): string {
  const family = kind === 'bambu' ? 'bambu' : 'fff';
  if (isIn(PRINTERS, id) && PRINTERS[id].family === family) return id;
  return kind === 'bambu' ? 'bambu_p1s' : OTHER;
}

/** An empty field keeps the saved serial number, because the page only knows a shortened one. */
function serialOf(typed: unknown, old?: PrinterRecord): string {
  const serial = copied(typed).toUpperCase();
  if (!serial && old?.serial) return old.serial;
  if (!/^[A-Z0-9]{8,20}$/.test(serial))
    throw new UserError(
      "Type the printer's serial number (on the printer: Settings > Device; letters and numbers).",
    );
  return serial;
}

function needSecret(kind: PrinterKind, changed?: string | null): void {
  const again = changed ? ` The printer's ${changed} changed, so type it again.` : '';
  if (kind === 'bambu')
    throw new UserError(`Type the printer's access code (on the printer: Settings > Network).${again}`);
  if (kind === 'octoprint')
    throw new UserError(`Type the API key (OctoPrint: Settings > Application Keys).${again}`);
  if (changed)
    throw new UserError(`Type the API key again (or remove the printer and add it without a key).${again}`);
}
