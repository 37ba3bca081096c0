import { Webcam } from './webcam.js';

export const webcam = new Webcam();

/** How many prints are being watched. The page does that, so it ends when the page is closed. */
export const watching = { prints: 0 };
