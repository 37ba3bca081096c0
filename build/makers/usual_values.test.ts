/*
 * Runs each maker that isn't local without any values and checks its reply and the files it names.
 */
import { statSync } from 'node:fs';
import { expect, test } from 'vitest';
import { runMakers, makers } from './made.js';

test.each(makers.filter((maker) => !maker.local))(
  '$id makes its files with its usual values',
  async (maker) => {
    const { reply, faults } = (await runMakers([[maker.id, {}]]))[0]!;
    expect(reply.detail ?? reply.error ?? faults).toEqual([]);
    expect(reply.kind).toBe(maker.output);
    const { plates = [], ...model } = reply.model ?? {};
    const named = [model, ...plates].flatMap((files) => Object.values(files));
    const paths = [...reply.files!.map(({ path }) => path), ...named];
    // A missing file fails too, because `statSync` throws.
    expect(paths.filter((path) => statSync(path).size < 100)).toEqual([]);
  },
);
