export * from '../../base/back/stopped.js';
