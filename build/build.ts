import { buildApp } from './build_app.js';

await buildApp();
