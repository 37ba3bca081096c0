import { sysText } from '../../base/core/system_words.js';
import { freeName } from '../../base/core/free_name.js';
import { attempt } from '../../base/page/attempt.js';
import { h } from '../../base/page/dom.js';
import { checkPictureSize } from '../../base/core/picture_size.js';
import { PlainError } from '../../base/core/plain_error.js';
import { webcamName } from '../core/names.js';
import { shotOf, type Shot } from './pictures.js';
import { back, printer, usesWebcam, type TargetView } from './state.js';

/** The printer is answering another request. That is no error that the owner should see. */
export class Busy extends Error {}

export function grab(target: TargetView): Promise<Shot> {
  return usesWebcam(target) ? fromWebcam(target) : fromPrinter(target.id);
}

async function fromPrinter(id: string): Promise<Shot> {
  const answer = await attempt(printer.snapshot(id), 'Something went wrong talking to the printer.');
  if (!answer.ok) {
    if ('code' in answer && answer.code === 'BUSY') throw new Busy();
    throw new PlainError(answer.error || "The camera didn't send a picture.");
  }
  const { mime, data } = answer;
  if (!data) throw new PlainError("The camera didn't send a picture.");
  try {
    const bytes = Uint8Array.from(atob(data), (char) => char.charCodeAt(0));
    // Even a small file can claim a size that would take gigabytes of memory.
    checkPictureSize(bytes, mime === 'image/png' ? 'png' : 'jpg');
    return shotOf(await createImageBitmap(new Blob([bytes], { type: mime })));
  } catch {
    throw new PlainError("The camera's picture couldn't be read.");
  }
}

interface Webcam {
  deviceId: string;
  name: string;
}
interface Open {
  stream: MediaStream;
  video: HTMLVideoElement;
  webcam: Webcam | undefined;
}
const OPEN = new Map<string, Open>();

/** How long a webcam may take to open. Without a limit, one that doesn't answer would end the watching for good. */
const OPEN_LIMIT = 20_000;
const NO_PICTURE = "The USB webcam didn't send a picture yet.";
const UNPLUGGED = "The USB webcam isn't plugged in (or another app is using it).";

async function fromWebcam(target: TargetView): Promise<Shot> {
  const { video } = await streamOf(target);
  if (!video.videoWidth) throw new PlainError(NO_PICTURE);
  return shotOf(await createImageBitmap(video));
}

async function streamOf({ id, cfg }: TargetView): Promise<Open> {
  const known = OPEN.get(id);
  if (known?.stream.getVideoTracks().some(({ readyState }) => readyState === 'live')) return known;
  closeWebcam(id);
  const devices = navigator.mediaDevices as MediaDevices | undefined;
  if (!devices) throw new PlainError(sysText`This PC can't open a USB webcam here.`);
  const webcam = chosen(await webcams(devices), cfg.usbLabel);
  const stream = await openStream(devices, {
    width: { ideal: 1280 },
    height: { ideal: 720 },
    ...(webcam?.deviceId && { deviceId: { exact: webcam.deviceId } }),
  });
  const video = h('video', { playsinline: true });
  video.muted = true;
  video.srcObject = stream;
  const open = { stream, video, webcam };
  OPEN.set(id, open);
  void video.play().catch(() => {});
  for (let i = 0; i < 50 && video.readyState < 2; i++) await new Promise((done) => setTimeout(done, 100));
  return open;
}

/** The webcam that the owner picked. Another one may show another printer, whose failure would stop a good print. */
function chosen(all: readonly Webcam[], usbLabel: string | undefined): Webcam | undefined {
  // Without permission, the webcams have no ids. Any of them will do then: opening it fails with the reason.
  if (!usbLabel || !all.some(({ deviceId }) => deviceId)) return all[0];
  const found = all.find(({ name }) => webcamName(name) === usbLabel);
  // When one of two webcams with the same name is unplugged, the other one gets its name.
  const isOther = [...OPEN.values()].some(
    ({ webcam }) => webcam?.deviceId === found?.deviceId && webcam?.name !== found?.name,
  );
  if (!found || isOther) throw new PlainError(UNPLUGGED);
  return found;
}

async function openStream(devices: MediaDevices, video: MediaTrackConstraints): Promise<MediaStream> {
  const opening = devices.getUserMedia({ audio: false, video });
  let late = 0;
  try {
    return await Promise.race([
      opening,
      new Promise<never>((_, fail) => {
        late = window.setTimeout(() => {
          // If the webcam opens after all, close it, or its light stays on.
          void opening.then(stop, () => {});
          fail(new PlainError(NO_PICTURE));
        }, OPEN_LIMIT);
      }),
    ]);
  } catch (error) {
    throw error instanceof PlainError ? error : new PlainError(sorry(error));
  } finally {
    clearTimeout(late);
  }
}

function sorry(error: unknown): string {
  const name = error instanceof Error ? error.name : '';
  if (name === 'NotFoundError' || name === 'OverconstrainedError') return UNPLUGGED;
  if (name === 'NotReadableError') return 'Another app is using the USB webcam. Close it and try again.';
  return plm.platform === 'win32'
    ? sysText`Windows didn't let Pelmora use the webcam. Open Windows Settings > Privacy & security > Camera and allow desktop apps to use it.`
    : "The system didn't let Pelmora use the webcam. Allow it in the system's settings, then try again.";
}

const stop = (stream: MediaStream) => stream.getTracks().forEach((track) => track.stop());

export function closeWebcam(id: string): void {
  const open = OPEN.get(id);
  OPEN.delete(id);
  if (!open) return;
  stop(open.stream);
  open.video.srcObject = null;
}

/** Lists the webcams. If two have the same name, the second one gets a number. */
async function webcams(devices: MediaDevices): Promise<Webcam[]> {
  const list = async () =>
    (await devices.enumerateDevices().catch(() => [])).filter(({ kind }) => kind === 'videoinput');
  let found = await list();
  // The names are hidden until a webcam was opened.
  if (found.length && !found.some(({ label }) => label)) {
    await openStream(devices, {}).then(stop, () => {});
    found = await list();
  }
  const names: string[] = [];
  return found.map(({ deviceId, label }, i) => {
    const name = freeName(label || `Webcam ${i + 1}`, names);
    names.push(name);
    return { deviceId, name };
  });
}

export async function webcamNames(): Promise<string[]> {
  const devices = navigator.mediaDevices as MediaDevices | undefined;
  if (!devices) return [];
  await back.camera_pick().catch(() => null);
  return (await webcams(devices)).map(({ name }) => name);
}
