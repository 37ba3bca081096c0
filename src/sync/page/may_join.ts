import { listed } from '../../base/core/listed.js';
import { readCode } from '../core/sync_code.js';

/** Asks before an office in use is put together with the one of this code. */
export async function mayJoin(typed: string): Promise<boolean> {
  // The back end says what is wrong with a code.
  if (!readCode(typed)) return true;
  const held = await plm.state.held().catch((): string[] => []);
  if (held.length === 0) return true;
  return PLM_CONFIRM({
    title: 'Put both offices together?',
    text:
      `There is an office here already: ${listed(held)}. All of it is added to your other office. Where both differ, ` +
      "as in an agent's instructions, the other office's words stay, and the ones from here are written to a file in " +
      'your Pelmora folder in Documents.',
    yes: 'Put them together',
    danger: false,
  });
}
