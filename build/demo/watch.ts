import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { seen, type Scene } from '../../e2e/services/printers/seen.js';
import { dayKey, monthKey } from '../../src/base/core/dates.js';
import type { WatchEntry } from '../../src/watch/core/channels.js';

const HOUR = 3_600_000;
const ENDER = 'usb0e9d3e12';

async function thumb(scene: Scene): Promise<string> {
  const jpeg = await sharp(seen(scene)).resize(160, 120).jpeg({ quality: 70 }).toBuffer();
  return `data:image/jpeg;base64,${jpeg.toString('base64')}`;
}

/**
 * Saves the data of a Print watch that has run for some weeks: one printer is watched, and an old printer next to it
 * has a webcam.
 */
export async function demoWatch(dir: string, printers: { ruby: string; pearl: string }): Promise<void> {
  const row = (id: number, hoursAgo: number, more: Omit<WatchEntry, 'id' | 'at'>): WatchEntry => ({
    id: `w${String(id).padStart(12, '0')}`,
    at: Date.now() - hoursAgo * HOUR,
    ...more,
  });
  const ruby = { target: printers.ruby, name: 'Ruby', falseAlarm: false };
  const loose = { status: 'failed', reason: 'detached', confidence: 0.88 } as const;
  const items = [
    row(3, 27, { ...ruby, kind: 'stopped', verdict: loose, thumb: await thumb('loose') }),
    row(2, 27, { ...ruby, kind: 'alert', verdict: loose, thumb: await thumb('loose') }),
    row(1, 52, {
      target: ENDER,
      name: 'Old Ender 3',
      kind: 'check',
      verdict: { status: 'warning', reason: 'stringing', confidence: 0.64 },
      thumb: await thumb('half'),
      falseAlarm: true,
    }),
  ];
  const watch = {
    v: 1,
    settings: {
      provider: 'anthropic',
      seen: true,
      targets: {
        [printers.ruby]: { on: false, cam: 'printer', autoStop: true },
        [printers.pearl]: { on: true, cam: 'printer', autoStop: true },
        [ENDER]: { on: false, cam: 'usb', name: 'Old Ender 3', usbLabel: 'HD Webcam C270', hours: 12 },
      },
    },
    spend: { month: monthKey(), cost: 1.16, checks: 412, inTok: 416_000, outTok: 33_000 },
    day: { date: dayKey(), checks: 31 },
    feedback: { stringing: 1 },
  };
  writeFileSync(join(dir, 'watch.json'), JSON.stringify(watch));
  writeFileSync(join(dir, 'watch_history.json'), JSON.stringify({ v: 1, items }));
}
