import { expect, test } from 'vitest';
import { redact } from './redact.js';
import { clean, fromCrash, fromError, fromTraceback } from './report.js';

const env = { user: 'ann', host: 'PC', exact: [], known: new Set(['bridge.py', 'text_maker.py']) };

test('the report of an engine traceback lists our own scripts, innermost first', () => {
  const output = `noise
Traceback (most recent call last):
  File "/home/ann/x/bridge.py", line 10, in <module>
    main()
  File "/home/ann/x/text_maker.py", line 20, in make
    raise ValueError('Ann 12')
bpy.errors.ValueError: bad text 'For my mother'
more`;
  expect(fromTraceback(output, env)).toEqual({
    area: 'engine/text_maker',
    name: 'ValueError',
    message: "bad text '<text>'",
    stack: 'at make (text_maker.py:20)\nat <module> (bridge.py:10)',
  });
  expect(fromTraceback(output.replace('/home/ann/x/text_maker.py', '<string>'), env)).toBe(null);
  expect(fromTraceback('Traceback (most recent call last):\nnothing', env)).toBe(null);
});

test("the content of a thrown value that isn't an Error is never reported", () => {
  for (const thrown of ['my secret', null, { text: 'my secret' }])
    expect(JSON.stringify(fromError('page', thrown, env))).not.toContain('my secret');
  expect(fromCrash('gpu', { reason: 'oom', exitCode: 5, type: 'GPU' })).toMatchObject({
    area: 'crash/gpu',
    name: 'GPUCrash',
    message: 'oom (exit code 5)',
  });
});

test('invalid file content is repaired', () => {
  const empty = { on: false, pending: [], day: '', sent: [] };
  for (const odd of [null, 7, [], { on: 'yes', pending: 1 }, { pending: [{ sig: 'x' }], day: 'today' }])
    expect(clean(odd, '2026-01-01')).toEqual(empty);
  const sig = '0123456789abcdef';
  const file = {
    on: true,
    day: '2026-01-01',
    sent: [sig, 5],
    pending: [{ sig, count: 1e9, name: '<b>' }, null],
  };
  expect(clean(file, '2026-01-01')).toMatchObject({ sent: [sig], pending: [{ count: 1000, name: 'Error' }] });
  expect(clean(file, '2026-01-02').sent).toEqual([]);
});

test('the support report names no person, address, model or photo', () => {
  const text = `C:\\Users\\Ann Lee\\x C:/Users/Ann Lee/x "C:\\\\Users\\\\Ann Lee\\\\x" D:\\Users\\ann lee\\y
Models\\2026 dragon for Bob\\m.stl library photos/bob.png
models/kept
open 'D:/Pelmora/Pictures/dog for Karen.png', C:\\Users\\Ann Lee\\Downloads\\Bob's deck.pdf and karen.jpg
karen@mail.example: connect ECONNREFUSED 192.168.1.20:80, ENOTFOUND bobs-pc.local, https://shop.example/karen`;
  expect(redact(text, { home: 'C:\\Users\\Ann Lee', user: 'Ann Lee', mac: false }))
    .toBe(`%USERPROFILE%\\x %USERPROFILE%/x "%USERPROFILE%\\\\x" D:\\Users\\<user>\\y
Models\\<model>\\m.stl library photos/<photo>
models/kept
open 'D:/Pelmora/Pictures/<file>.png', %USERPROFILE%\\Downloads\\<file>.pdf and <file>.jpg
<email>: connect ECONNREFUSED <host>, ENOTFOUND <host>, <url>`);
});
