/**
 * The motifs that templates are composed of. Each is drawn around a point, at the given size in mm. Motifs with
 * several colors return their parts by name, already in place.
 */
export * from './art/home.js';
export * from './art/outdoor.js';
export * from './art/party.js';
export * from './art/winter.js';
export { closed, heartLine, opened, outline, place, pol, star5, sym } from './art/tools.js';
