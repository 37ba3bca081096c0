import type { Point } from '../job.js';
import type { BusinessType } from '../state.js';
import type { RoleRow } from './shapes.js';

/** An extra agent at a second desk of a room. */
export interface Hire {
  agent: RoleRow;
  room: string;
  seat: Point;
  /** The seated picture's middle x and top y. */
  sprite: Point;
  /** Neighbors who move aside to make room: agent id to x offset. */
  shift?: Record<string, number>;
  seatImg?: string;
  /** The desk front that is drawn over the seated figure. Missing = the one in Office 04. */
  front?: { file: string; at: Point };
  /** Whether the hire joins only when the owner turns them on. */
  optIn?: boolean;
  /** Whether this hire is the Business Manager. */
  biz?: boolean;
  /** The business types that are offered this hire. Missing = all. */
  templates?: BusinessType[];
}

export const HIRES: Readonly<Record<string, Hire>> = {
  '17': {
    agent: [
      'Image Creator',
      'Make clean, professional pictures for the business: social posts, flyers, product shots, and ideas for products and 3D prints. Match the style each request asks for. Add text or a logo only when asked to do so.',
      false,
      false,
    ],
    room: 'Office 04',
    seat: [878, 150],
    sprite: [878, 88],
    shift: { '04': -15 },
  },
  '18': {
    agent: [
      'Business Manager',
      'Run the shop day to day: plan each morning from new orders, low stock and trends, and hand each job to the right teammate. Prepare everything so that the seller only has to check and approve it. Never post, list, send or buy anything yourself; the seller takes that last step. Use plain, friendly words and make no promises about sales or income.',
      false,
      false,
    ],
    room: 'Master Office',
    seat: [1346, 442],
    sprite: [1346, 404],
    seatImg: 'assets/hire/18_seat.png',
    front: { file: 'assets/hire/18_front.png', at: [1300, 451] },
    optIn: true,
    biz: true,
    templates: ['printing3d', 'ecommerce'],
  },
};
