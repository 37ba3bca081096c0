/** The agents whom the office knows by their work, by their desks. Every saved office has these ids. */
export const DESIGNER = '04';
export const CHIEF = '13';
export const ARTIST = '17';
export const MANAGER = '18';

/** The sixteen desks that a business template fills; the hires sit at second desks. */
export const BASE_IDS = Array.from({ length: 16 }, (_, i) => String(i + 1).padStart(2, '0'));
