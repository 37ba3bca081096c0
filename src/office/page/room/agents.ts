/** What the rest of the office may import from this folder. */
export { BASE_IDS } from '../../core/desks.js';
export { A, HIRE_ON, IDS } from './records.js';
export { disableHire, enableHire } from './hires.js';
export { IMG, isMan, loadPictures, makerPic, pic, pictureKey } from './pictures.js';
export { rest, sitDown, startWalk } from './walking.js';
