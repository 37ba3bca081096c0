// Loaded into the back end before Pelmora. When asked, it reports the longest time for which the event loop was
// blocked since the last question.
import { monitorEventLoopDelay } from 'node:perf_hooks';

const EVERY = 2;
const delay = monitorEventLoopDelay({ resolution: EVERY });
delay.enable();
process.on('message', (message) => {
  if (message !== 'loop') return;
  process.send({ stoodStill: Math.max(0, delay.max / 1e6 - EVERY) });
  delay.reset();
});
