import { Webcam } from './webcam.js';

export const webcam = new Webcam();
