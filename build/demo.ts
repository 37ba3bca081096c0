import { join } from 'node:path';
import { startServices } from '../e2e/services/services.js';
import { ROOT } from './build_app.js';
import { demoFolder } from './demo/folder.js';
import { demoPrinters } from './demo/printers.js';
import { launchPelmora } from './launch.js';

// `npm run demo -- --fresh` starts the sample office over.
const fresh = process.argv.includes('--fresh');
const folder = await demoFolder(join(ROOT, '.cache', 'demo'), fresh);
const printers = await demoPrinters(folder.PELMORA_DATA!);
// The stand-in AI takes 4 seconds to answer, so that there is time to watch an agent at work.
const services = await startServices({ pace: 4000 });
console.log('A sample office with stand-in AI: nothing leaves this computer. Add --fresh to start it over.');
const code = await launchPelmora({ ...services.env, ...folder, ...printers.env });
await printers.close();
await services.close();
process.exit(code);
