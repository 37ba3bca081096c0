import { sysText } from '../../base/core/system_words.js';
import './phones_part.css';
import { attempt } from '../../base/page/attempt.js';
import { $, h } from '../../base/page/dom.js';
import { draw, el, type Drawn } from '../../base/page/draw.js';
import { button, say } from '../../base/page/kit/controls.js';
import { press } from '../../base/page/kit/drawn.js';
import { ago } from '../core/ago.js';
import type { PhoneListEntry } from '../core/channels.js';

/** The section "Phone" in Settings. */
export function phonesPart({ refresh }: { refresh: () => Promise<void> }) {
  const list = h('ul.stack#phoneList');
  const message = h('p.message#phoneMsg', { role: 'status' });
  const pair = button('Pair a phone', async () => {
    say(message, 'Creating a pairing code…');
    const pairingCode = await attempt(plm.phone.pair(), "Couldn't make a pairing code. Try again.");
    if (!pairingCode.ok) return say(message, pairingCode.error, 'bad');
    say(message);
    const box = await import('./pairing_box.js');
    tellBox = box.pairUi;
    box.openPairing(pairingCode, refresh);
    await refresh();
  });
  pair.id = 'pairPhone';

  $('#phoneSet').append(
    h('legend', 'Phone'),
    h(
      'p.hint',
      sysText`Send tasks and see finished work from your phone. Messages are encrypted on your phone and on this PC, so nobody in between can read them, including us. Your PC needs to be on with Pelmora running.`,
    ),
    list,
    h('div.row', pair, message),
  );

  async function remove(room: string): Promise<void> {
    removing.add(room);
    show(shown);
    const answer = await attempt(plm.phone.unpair(room));
    removing.delete(room);
    say(message, answer.ok ? '' : answer.error, 'bad');
    await refresh();
  }

  let tellBox: ((phones: readonly PhoneListEntry[]) => void) | null = null;
  const removing = new Set<string>();
  let shown: readonly PhoneListEntry[] = [];

  function show(phones: readonly PhoneListEntry[]): void {
    shown = phones;
    tellBox?.(phones);
    draw(
      list,
      phones.map((phone) => row(phone)),
      phones.length === 0 && el('li.hint.phone-none', { key: 'none' }, 'No phones paired yet.'),
    );
  }

  function row(phone: PhoneListEntry): Drawn {
    const { room, name, code, pending } = phone;
    const busy = removing.has(room);
    return el(
      'li.card.phone-row',
      { key: room },
      el('i.phone-sign', { 'aria-hidden': 'true' }),
      el(
        'div.grow',
        nameBox(room, name),
        el('div.hint', !pending && code && `Code ${code} · `, whereabouts(phone)),
      ),
      press(busy ? 'Removing…' : 'Remove', () => remove(room), 'quiet small remove', {
        disabled: busy,
        'aria-label': `Remove ${name}`,
      }),
    );
  }

  function nameBox(room: string, name: string): Drawn {
    return el('input.phone-name', {
      key: name,
      defaultValue: name,
      maxlength: 40,
      'aria-label': 'Name of this phone',
      title: 'Click to rename',
      spellcheck: 'false',
      onkeydown(event: KeyboardEvent) {
        // This input is part of the Settings form, which Enter would submit.
        if (event.key !== 'Enter') return;
        event.preventDefault();
        (event.target as HTMLElement).blur();
      },
      async onchange(event: Event) {
        const phones = await plm.phone.rename(room, (event.target as HTMLInputElement).value.trim());
        show(phones);
      },
    });
  }

  return { show };
}

function whereabouts({ held, pending, active, peerSeen, claimed }: PhoneListEntry): Drawn {
  if (held) return 'Scanned: check the 4 numbers in the pairing window';
  if (pending) return 'Waiting for the code to be scanned';
  if (active) return el('b.phone-open', 'Open now');
  return peerSeen ? `Last seen ${ago(peerSeen)}` : `Paired ${ago(claimed)}`;
}
