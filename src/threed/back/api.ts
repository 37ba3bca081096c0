export { balance as meshyBalance, grab, imageTo3d } from './meshy.js';
export { figures } from './figures.js';
export { countStudio, running } from './running.js';
export { testTripo } from './tripo.js';
