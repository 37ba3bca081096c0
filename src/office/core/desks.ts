/** Agents with a special function, by id. These ids must not change, because saved offices contain them. */
export const DESIGNER = '04';
export const CHIEF = '13';
export const ARTIST = '17';
export const MANAGER = '18';

/** The 16 desks that a business template fills: "01" to "16". Hires sit at extra desks. */
export const BASE_IDS = Array.from({ length: 16 }, (_, i) => String(i + 1).padStart(2, '0'));
