import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fields, text } from '../../src/base/core/read.js';

/** One answer of an AI that builds a model: text and a tool call. */
export interface BuildTurn {
  text: string;
  call: { name: string; input: object };
}

/** Whether the request comes from the 3D designer. */
export const builds = (tools: unknown) => JSON.stringify(tools ?? '').includes('run_blender_code');

/** Returns the next step of a build. The conversation so far shows which one that is. */
export function buildTurn(messages: unknown[]): BuildTurn {
  const conversation = messages.map(fields);
  const prompt = JSON.stringify(conversation.find(({ role }) => role === 'user')?.content);
  const turn = conversation.filter(({ role }) => role === 'assistant').length;
  const file = /revising a model/.test(prompt)
    ? 'revision'
    : /keychain|key ring|tag/i.test(prompt)
      ? 'keychain'
      : 'pen_holder';
  const turns = readBuild(file, {
    name: /\b(?:name|for|says) \\?"?([A-Z]\w*)/.exec(prompt)?.[1] ?? 'Luna',
    size: lastSize(conversation),
    parts: JSON.stringify([...prompt.matchAll(/\\"name\\":\\"([^"\\]+)/g)].map(([, name]) => name)),
  });
  return turns[Math.min(turn, turns.length - 1)]!;
}

/** Reads a file of builds/. Its comments say what each step is, and the code below a comment is sent as that step. */
export function readBuild(file: string, words: Record<string, string>): BuildTurn[] {
  const source = readFileSync(join(import.meta.dirname, 'builds', `${file}.py`), 'utf8').replace(
    /\{(name|size|parts)\}/g,
    (_, word: string) => words[word] ?? '',
  );
  let plan = '';
  return source
    .trim()
    .split(/^(?=# (?:Plan|Step|Look|Finish): )/m)
    .flatMap((piece) => {
      const [, kind, head = '', body = ''] = /^# (\w+): (.*)\n?([^]*)$/.exec(piece)!;
      if (kind === 'Plan') {
        plan = head;
        return [];
      }
      const words = plan;
      plan = '';
      const turn = (name: string, input: object) => [{ text: words, call: { name, input } }];
      if (kind === 'Step') return turn('run_blender_code', { step: head, code: body });
      if (kind === 'Look') return turn('look', { view: head });
      return turn('finish', { summary: [head, ...body.trim().split('\n')].join('\n').replace(/^# /gm, '') });
    });
}

/** Returns the model's size from the newest summary of the scene. */
function lastSize(said: object[]): string {
  const sizes = [
    ...JSON.stringify(said).matchAll(/bounds_mm[^[]*\[[^\]]*\][^[]*\[[^\]]*\][^[]*\[([\d., ]+)\]/g),
  ];
  return text(sizes.at(-1)?.[1])
    .split(',')
    .map((side) => Math.round(Number(side)))
    .join(' × ');
}
