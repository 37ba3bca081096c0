import { attempt } from '../../base/page/attempt.js';
import { calls, on } from '../../base/page/bridge.js';
import { PRINTER_CHOSEN, type PrinterCalls } from '../core/channels.js';
import type { Printable, SavedModel } from '../core/printable.js';

const ASK_AGAIN_MS = 60_000;

/** By the files' paths, for the owner's printer; null until they were looked at. A model's next version has other files. */
const answers = new Map<string, Printable | null>();
let asking: Promise<unknown> = Promise.resolve();
on(PRINTER_CHOSEN, () => answers.clear());

/** Whether a saved model can be printed as it is. `changed` is called when more is known of it. */
export function printable({ stl, plates = [], inTheAir = [] }: SavedModel, changed: () => void): Printable {
  const files = plates.length > 1 ? plates.map((plate) => plate.stl) : [stl];
  const found = files.flatMap((file) => (file && answerOf(file, changed)) || []);
  // Known before its files were looked at, and also while they aren't here yet.
  const hold = inTheAir.length > 0 ? (['hold'] as const) : [];
  return {
    needs: [...new Set([...hold, ...found.flatMap(({ needs }) => needs)])],
    over: found.find(({ over }) => over)?.over ?? '',
  };
}

function answerOf(file: string, changed: () => void): Printable | null | undefined {
  if (!answers.has(file)) {
    answers.set(file, null);
    asking = asking.then(async () => {
      const answer = await attempt(calls<PrinterCalls>('printer').about(file));
      // It may still be on its way from another computer. Lists are drawn far more often than files come.
      if (!answer.ok) return void setTimeout(() => answers.delete(file), ASK_AGAIN_MS);
      answers.set(file, answer);
      changed();
    });
  }
  return answers.get(file);
}
