import type { OfficeData } from '../../office/core/context.js';

type Office = Pick<OfficeData, 'S' | 'IDS'>;

/** Tries the patterns one after another, and returns the first agent whose role matches. */
function find({ S, IDS }: Office, ...jobs: RegExp[]): string | undefined {
  const able = IDS.filter((id) => S.team[id] && !S.team[id].t3d && !S.team[id].img);
  for (const job of jobs) {
    const id = able.find((one) => job.test(S.team[one]!.role));
    if (id) return id;
  }
  return undefined;
}

export const writer = (office: Office): string | undefined => find(office, /listing/i, /copywriter/i, /./);

export const researcher = (office: Office): string | undefined =>
  find(office, /market research/i, /research|scout|seo/i) ?? writer(office);
