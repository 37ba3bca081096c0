export { balance as meshyBalance, grab, imageTo3d } from './meshy.js';
export { paidFor } from './paid_for.js';
export { countStudio, running } from './running.js';
export { testTripo } from './tripo.js';
