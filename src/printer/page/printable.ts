import { attempt } from '../../base/page/attempt.js';
import { calls, on } from '../../base/page/bridge.js';
import { PRINTER_CHOSEN, type PrinterCalls } from '../core/channels.js';
import type { Printable, SavedModel } from '../core/printable.js';

const ASK_AGAIN_MS = 60_000;

/** The answer for each STL file, by its path. Null until it comes. Files never change: a new version gets new ones. */
const answers = new Map<string, Printable | null>();
let asking: Promise<unknown> = Promise.resolve();
on(PRINTER_CHOSEN, () => answers.clear());

/** Whether a saved model can be printed as it is. `changed` is called when more is known about that. */
export function printable({ stl, plates = [], inTheAir = [] }: SavedModel, changed: () => void): Printable {
  const files = plates.length > 1 ? plates.map((plate) => plate.stl) : [stl];
  const found = files.flatMap((file) => (file && answerOf(file, changed)) || []);
  // The model itself says this, so it is known even before its files were looked at or have come from another computer.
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
      // The file may still be on its way from another computer. Lists are drawn too often to ask again each time.
      if (!answer.ok) return void setTimeout(() => answers.delete(file), ASK_AGAIN_MS);
      answers.set(file, answer);
      changed();
    });
  }
  return answers.get(file);
}
