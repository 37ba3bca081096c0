import { listed } from '../../base/core/listed.js';
import { readCode } from '../core/sync_code.js';

/**
 * Asks the owner before this computer's office is merged with the one that the code belongs to. True if there is
 * nothing to ask.
 */
export async function mayJoin(typed: string): Promise<boolean> {
  // The back end answers with what is wrong with such a code.
  if (!readCode(typed)) return true;
  const contents = await plm.state.held().catch((): string[] => []);
  if (contents.length === 0) return true;
  return PLM_CONFIRM({
    title: 'Put both offices together?',
    text:
      `There is an office here already: ${listed(contents)}. All of it is added to your other office. Where both differ, ` +
      "as in an agent's instructions, the other office's words stay, and the ones from here are written to a file in " +
      'your Pelmora folder in Documents.',
    yes: 'Put them together',
    danger: false,
  });
}
