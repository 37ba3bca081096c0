import type { OfficeApi } from '../../office/core/context.js';
import { addFeature } from '../../office/page/api.js';
import type { PhoneListEntry } from '../core/channels.js';
import { tellPhones } from './office_news.js';
import { phonesPart } from './phones_part.js';
import { sendButtons } from './send_button.js';

addFeature({ create: (office) => ({ phone: phoneLink(office) }) });

function phoneLink(office: OfficeApi) {
  let paired = 0;
  const news = tellPhones(office);
  const part = phonesPart({ refresh: syncPhones });

  function show(phones: PhoneListEntry[]): void {
    news.phonesOpen(phones.some(({ active }) => active));
    const before = paired;
    paired = phones.filter(({ pending }) => !pending).length;
    if (paired !== before) office.changed('inbox');
    part.show(phones);
  }

  async function syncPhones(): Promise<void> {
    const phones = await plm.phone.list().catch(() => null);
    if (phones) show(phones);
  }

  plm.phone.onStatus(show);
  void syncPhones();
  return { ...news, ...sendButtons(office, () => paired), syncPhones };
}
