import { runChecks } from './checks.js';

process.exit((await runChecks()) ? 0 : 1);
