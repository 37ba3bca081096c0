import { expect, test, vi } from 'vitest';
import { cleanSettings } from '../back/clean.js';
import type { TargetView } from './state.js';

vi.mock('./state.js', () => ({ usesWebcam: () => true }));
const { closeWebcam, grab } = await import('./camera.js');

const LONG = 'Integrated_Webcam_HD: Integrate (0bda:5520)';
const webcam = (deviceId: string, label: string) => ({ kind: 'videoinput', deviceId, label });
const id = (i: number) => `pr${String(i).padStart(12, '0')}`;

test('a printer is watched through the webcam that was picked for it, and through no other', async () => {
  vi.spyOn(HTMLMediaElement.prototype, 'readyState', 'get').mockReturnValue(4);
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  vi.spyOn(HTMLMediaElement.prototype, 'srcObject', 'set').mockReturnValue();
  const opened: unknown[] = [];
  let plugged = [webcam('laptop', 'Laptop'), webcam('a', LONG), webcam('b', LONG)];
  vi.stubGlobal('navigator', {
    mediaDevices: {
      enumerateDevices: () => Promise.resolve(plugged),
      getUserMedia({ video }: { video: { deviceId?: { exact: string } } }) {
        opened.push(video.deviceId?.exact);
        return Promise.resolve({ getVideoTracks: () => [{ readyState: 'live' }], getTracks: () => [] });
      },
    },
  });
  const look = async (printer: string, usbLabel: string) => {
    // Take the name as the saved settings return it.
    const { targets } = cleanSettings({ targets: { [printer]: { on: true, cam: 'usb', usbLabel } } });
    const cfg = targets[printer];
    return grab({ id: printer, cfg } as TargetView).catch(({ message }: Error) => message);
  };
  await look(id(1), LONG);
  await look(id(2), `${LONG} 2`);
  expect(opened).toEqual(['a', 'b']);

  // One of the two is unplugged. The one that is left shows the other printer.
  plugged = [webcam('laptop', 'Laptop'), webcam('b', LONG)];
  closeWebcam(id(1));
  expect(await look(id(1), LONG)).toContain("isn't plugged in");
  expect(opened).toHaveLength(2);
});
