import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { answerRelay } from '../../../e2e/services/relay.js';
import type { Asked } from '../../../e2e/services/services.js';
import { computer, startRelay } from '../fixtures/computer.js';
import { PHONE } from '../core/channels.js';

const MB = 1024 * 1024;

/** Begins like a real video. Each chunk is different, so mixed-up chunks would be noticed. */
function video(size: number): Buffer {
  const bytes = Buffer.alloc(size, '....ftyp isom frames ');
  for (let at = 12; at < size - 4; at += MB) bytes.writeUInt32LE(at, at);
  return bytes;
}

async function twoPhones() {
  const services = await startRelay();
  const pc = computer(services.relay);
  const phones = [await pc.pair(), await pc.pair()] as const;
  await pc.call(PHONE.rename, phones[0].room, 'Pixel 9');
  const film = (name: string, size: number) => {
    const path = join(pc.models, name);
    writeFileSync(path, video(size));
    return path;
  };
  const puts = () => services.requests.filter(({ body }) => body.op === 'fput').map(({ body }) => body);
  return { services, pc, phones, film, puts };
}

test('a 25 MiB video reaches two phones in 13 sealed pieces each', async () => {
  const { pc, phones, film, puts } = await twoPhones();
  const path = film('spin.mp4', 25 * MB);
  const answer = await pc.call('send_file', { path, title: 'Frog: "Spin"', uid: 'abc' });
  expect(answer).toMatchObject({
    ok: true,
    name: 'Frog Spin.mp4',
    phones: ['Pixel 9', 'Phone 2'],
    failed: [],
  });
  expect(puts()).toHaveLength(26);
  for (const phone of phones) {
    const announced = await phone.next('file');
    expect(announced).toMatchObject({ of: 13, size: 25 * MB, kind: 'video', mime: 'video/mp4', uid: 'abc' });
    expect((await phone.load(announced)).equals(video(25 * MB))).toBe(true);
    expect(phone.notices).toMatchObject([{ title: 'Sent from your PC', file: announced.f, push: 'file' }]);
    await phone.say('file-ok', { f: announced.f });
  }
  await phones[0].say('file-err', { f: (answer.files as string[])[1], error: 'of another phone' });
  await pc.call(PHONE.ready);
  await expect.poll(pc.fileNews).toHaveLength(2);
  expect(pc.fileNews().every(({ state }) => state === 'on-phone')).toBe(true);
  expect(pc.asked()).toEqual([]);

  expect(await pc.call('send_file', { path: film('long.mp4', 25 * MB + 1) })).toEqual({
    ok: false,
    error: 'That file is too big to send to your phone (25 MB at most).',
  });
  expect(puts()).toHaveLength(26);
});

test('if one phone can’t get a file, the other still does, and a temporary error is retried', async () => {
  const { services, pc, phones, film } = await twoPhones();
  const path = film('spin.mp4', 5 * MB);
  let broken = 2;
  services.always('maker', ({ body }: Asked) => {
    if (body.op !== 'fput') return undefined;
    if (body.room === phones[0].room) return { status: 413, body: { error: 'Full.' } };
    return broken-- > 0 ? { status: 503 } : undefined;
  });
  expect(await pc.call('send_file', { path })).toMatchObject({
    ok: true,
    phones: ['Phone 2'],
    failed: [{ name: 'Pixel 9', error: 'Full.' }],
  });
  await phones[1].load(await phones[1].next('file'));
  const toFirst = services.requests.filter(({ body }) => body.room === phones[0].room);
  expect(toFirst.filter(({ body }) => body.op === 'fput')).toHaveLength(1);
  expect(toFirst.some(({ body }) => body.op === 'fdel')).toBe(true);
});

test('a file that couldn’t be announced to the phone counts as not sent', async () => {
  const { services, pc, film } = await twoPhones();
  services.always('maker', ({ body }: Asked) => (body.op === 'send' ? { status: 400 } : undefined));
  expect(await pc.call('send_file', { path: film('spin.mp4', MB) })).toMatchObject({ ok: false });
  expect(services.requests.filter(({ body }) => body.op === 'fdel')).toHaveLength(2);
});

test('an upload ends when the owner stops it or removes the phone', async () => {
  const { services, pc, phones, film } = await twoPhones();
  const path = film('spin.mp4', 9 * MB);
  const during = (room: string, act: () => void) =>
    services.always('maker', (asked: Asked) => {
      const { op, n } = asked.body;
      if (op !== 'fput' || n !== 1 || asked.body.room !== room) return undefined;
      const answer = answerRelay(asked);
      act();
      return answer;
    });

  const second = vi.fn<(answer: unknown) => void>();
  during(phones[1].room, () => {
    void pc.call('send_file', { path }).then(second);
    void pc.call('stop');
  });
  expect(await pc.call('send_file', { path })).toEqual({ ok: false, stopped: true, error: 'Stopped.' });
  expect(second).toHaveBeenCalledWith(expect.objectContaining({ error: expect.stringContaining('already') }));
  const [removed] = services.requests.filter(({ body }) => (body as { op?: string }).op === 'fdel');
  expect(removed?.body).toMatchObject({ room: phones[1].room });
  await phones[0].load(await phones[0].next('file'));

  during(phones[0].room, () => void pc.call(PHONE.unpair, phones[0].room));
  expect(await pc.call('send_file', { path })).toMatchObject({
    phones: ['Phone 2'],
    failed: [{ name: 'Pixel 9', error: "This phone isn't paired anymore." }],
  });
  expect(await pc.list()).toHaveLength(1);
});

test('only files that a phone can open are sent, and only from the owner’s own folders', async () => {
  const { pc, puts } = await twoPhones();
  const file = (name: string, bytes: string | Buffer) => {
    const path = join(pc.models, name);
    writeFileSync(path, bytes);
    return path;
  };
  const jpeg = Buffer.from('ffd8ffe000104a46494600010100', 'hex');
  for (const [path, error] of [
    [
      file('photo.png', jpeg),
      "That file can't be sent: it isn't a picture, video or model the phone can open.",
    ],
    [file('~plm-photo.png', jpeg), 'Only pictures, videos and 3D models can be sent to your phone.'],
    [file('notes.txt', 'x'), 'Only pictures, videos and 3D models can be sent to your phone.'],
    [
      file('empty.png', ''),
      "That file can't be sent: it isn't a picture, video or model the phone can open.",
    ],
    [join(pc.models, '..', '..', '..', 'vault.json'), 'That file is no longer there.'],
    [
      file('model.glb', 'not a model'),
      "This model is too detailed for the phone, and its project file is missing, so a lighter copy can't be made.",
    ],
  ])
    expect(await pc.call('send_file', { path }), path).toEqual({ ok: false, error });
  expect(await pc.call('send_file', { path: '', room: 'x' })).toEqual({
    ok: false,
    error: "That phone isn't paired anymore.",
  });
  expect(puts()).toEqual([]);
});
