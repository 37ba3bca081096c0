import { launchPelmora } from './launch.js';

process.exit(await launchPelmora({}, process.argv.slice(2)));
