export { readFonts } from './fonts.js';
