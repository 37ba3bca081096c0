/** The sixteen desks that a business template fills; the hires sit at second desks. */
export const BASE_IDS = Array.from({ length: 16 }, (_, i) => String(i + 1).padStart(2, '0'));
