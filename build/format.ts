import { tool } from './checks.js';

// `npm run format` formats everything, `npm run format -- src/money` only that file or folder.
const paths = process.argv.slice(2);
const codes = [
  await tool('prettier', [
    '--write',
    '--log-level',
    'warn',
    '--ignore-unknown',
    ...(paths.length ? paths : ['.']),
  ]),
  await tool('tsx', ['build/python.ts', '--write', ...paths]),
];
process.exit(Math.max(...codes));
