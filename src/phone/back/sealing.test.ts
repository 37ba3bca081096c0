/*
 * Checks the encryption between computer and phone in three parts: envelopes, the worked example
 * in the phone docs, and pairing. The first part matches seal and sealChunk against unseal while
 * changing one input at a time. The docs example is decrypted and then replayed, in order, against
 * the relay's request handler. The pairing part computes the phone's side itself and compares it
 * with what finishPairing derives.
 */
import { createECDH, createHmac, hkdfSync, randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { describe, expect, test } from 'vitest';
import { answerRelay } from '../../../e2e/services/relay.js';
import type { Asked } from '../../../e2e/services/services.js';
import { finishPairing, seal, sealChunk, unseal } from './sealing.js';

const key = randomBytes(32).toString('base64url');

describe('an envelope', () => {
  test('opens only with its key, room and direction, and never looks the same twice', () => {
    const [a, b] = [1, 2].map(() => seal(key, 'room', 'phone>pc', { say: 'Grüße' }));
    expect(a).not.toBe(b);
    expect([a, b].map((text) => unseal(key, 'room', 'phone>pc', text))).toEqual([
      { say: 'Grüße' },
      { say: 'Grüße' },
    ]);

    const changed = Buffer.from(a, 'base64url');
    // The first 12 bytes are the random IV, so index 14 is the third byte of the encrypted text.
    // One flipped bit there must fail the tag check.
    changed[14] ^= 1;
    // Each row differs from the valid call in one argument. The last text has 28 bytes, one short
    // of the 29 that unseal needs for IV, tag and content.
    const wrong: [string, string, 'phone>pc' | 'pc>phone' | 'notice', string][] = [
      [randomBytes(32).toString('base64url'), 'room', 'phone>pc', a],
      [key, 'other', 'phone>pc', a],
      [key, 'room', 'pc>phone', a],
      [key, 'room', 'notice', a],
      [key, 'room', 'phone>pc', changed.toString('base64url')],
      [key, 'room', 'phone>pc', randomBytes(28).toString('base64url')],
    ];
    for (const args of wrong) expect(() => unseal(...args)).toThrow();
  });

  test('with a chunk of a file opens only for its place in that file', () => {
    const chunk = sealChunk(key, 'room', 'f1', 0, 3, Buffer.from('[1]'));
    // unseal puts the room before its third argument, so this string rebuilds what sealChunk
    // bound. The chunk holds [1] because unseal parses the content as JSON.
    const open = (place: string) => unseal(key, 'room', place as 'notice', chunk);
    expect(open('file|f1|0|3')).toEqual([1]);
    for (const place of ['file|f1|1|3', 'file|f1|0|4', 'file|f2|0|3']) expect(() => open(place)).toThrow();
  });
});

test('the example in docs/phone.md works', () => {
  const [, json] = /```json\n([^]*?)```/.exec(readFileSync('docs/phone.md', 'utf8'))!;
  const { link, computer, phone, roomKey, digits, messages, requests, answer } = JSON.parse(json!);
  const [room, claimAuth, qk, pcPub] = link.split('#p=')[1].split('.');
  const [claim, , send, fetch] = requests;
  const keyAndCode = finishPairing({ room, qk, priv: computer.privateKey }, claim);
  expect(keyAndCode).toEqual({ key: roomKey, code: digits });
  expect(unseal(roomKey, room, 'phone>pc', send.c)).toEqual(messages['phone>pc']);
  const [{ k, c }] = answer.msgs;
  expect(unseal(roomKey, room, 'pc>phone', c)).toEqual(messages['pc>phone']);
  const own = createECDH('prime256v1');
  own.setPrivateKey(phone.privateKey, 'base64url');
  expect(own.getPublicKey('base64url')).toBe(claim.phonePub);

  const ask = (body: object) => {
    const headers = { 'content-type': 'application/json' };
    const { status = 200, body: reply } = answerRelay({ method: 'POST', headers, body } as unknown as Asked);
    expect(status).toBe(200);
    return reply;
  };
  const pc = { room, side: 'pc', secret: computer.secret };
  ask({ op: 'create', room, account: 'a'.repeat(20), pcAuth: pc.secret, claimAuth, pcPub, confirm: true });
  const [, opened] = [claim, requests[1]].map(ask);
  // The claim has gone through, but the room was created with confirm set and the computer
  // confirms only in the next step.
  expect(opened).toEqual({ confirmed: false });
  ask({ ...pc, op: 'confirm' });
  ask(send);
  expect(ask({ ...pc, op: 'poll', ack: [], every: 3 })).toMatchObject({ msgs: [{ c: send.c }] });
  // Sends the documented ciphertext under its own id. Sealing the message again would use a new
  // IV, and the last reply couldn't equal the documented answer.
  ask({ ...pc, op: 'send', msgs: [{ id: k, c }] });
  expect(ask(fetch)).toEqual(answer);
});

describe('pairing', () => {
  const pc = createECDH('prime256v1');
  const pcPub = pc.generateKeys();
  const record = {
    room: 'r1',
    qk: randomBytes(32).toString('base64url'),
    priv: pc.getPrivateKey().toString('base64url'),
  };

  /** Makes the claim that a phone sends after it has scanned the QR code. */
  function phone(room = record.room) {
    const ecdh = createECDH('prime256v1');
    const phonePub = ecdh.generateKeys().toString('base64url');
    const qk = Buffer.from(record.qk, 'base64url');
    // The label is written out here, not shared with sealing.ts, so changing it there makes these
    // tests fail.
    const mac = createHmac('sha256', qk).update(`pelmora-claim-1|${room}|${phonePub}`).digest('base64url');
    const key = Buffer.from(
      hkdfSync('sha256', ecdh.computeSecret(pcPub), qk, `pelmora-room-key-1|${room}`, 32),
    );
    return { phonePub, mac, key: key.toString('base64url') };
  }

  test('gives both sides one key and a four-digit code', () => {
    const claim = phone();
    const keyAndCode = finishPairing(record, claim);
    expect(keyAndCode?.key).toBe(claim.key);
    expect(keyAndCode?.code).toMatch(/^\d{4}$/);
  });

  test('refuses a phone that hasn’t seen the QR code', () => {
    const claim = phone();
    // If the MAC ends in A, B decodes to the same bytes, because the last of its 43 characters
    // carries only four real bits. It is still refused, since finishPairing compares the text.
    const last = claim.mac.endsWith('A') ? 'B' : 'A';
    for (const mac of [undefined, claim.mac.slice(1), claim.mac.slice(0, -1) + last])
      expect(finishPairing(record, { ...claim, mac })).toBeNull();
    expect(finishPairing(record, phone('r2'))).toBeNull();
  });
});
