/** What the rest of the office uses of the room. */
export { BASE_IDS } from '../../core/desks.js';
export { A, HIRE_ON, IDS } from './records.js';
export { disableHire, enableHire } from './hires.js';
export { IMG, isMan, loadPictures, makerPic, pic, who } from './pictures.js';
export { rest, sitDown, startWalk } from './walking.js';
