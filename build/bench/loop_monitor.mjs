// Loaded into the back end before Pelmora: tells, when asked, how long its event loop stood still at most.
import { monitorEventLoopDelay } from 'node:perf_hooks';

const EVERY = 2;
const delay = monitorEventLoopDelay({ resolution: EVERY });
delay.enable();
process.on('message', (message) => {
  if (message !== 'loop') return;
  process.send({ stoodStill: Math.max(0, delay.max / 1e6 - EVERY) });
  delay.reset();
});
