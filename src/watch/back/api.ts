import { Webcam } from './webcam.js';

export const webcam = new Webcam();

/** How many prints are being watched: with the page, that ends. */
export const watching = { prints: 0 };
