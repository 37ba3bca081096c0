export { available, batchFor, make, photoCutout, photoEnlarge, preclean, registerScheme } from './photo.js';
