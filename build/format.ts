import { tool } from './checks.js';

// Everything, or the files and folders that are named: `npm run format -- src/money`.
const asked = process.argv.slice(2);
const codes = [
  await tool('prettier', [
    '--write',
    '--log-level',
    'warn',
    '--ignore-unknown',
    ...(asked.length ? asked : ['.']),
  ]),
  await tool('tsx', ['build/python.ts', '--write', ...asked]),
];
process.exit(Math.max(...codes));
