export { Bridge, type EngineCommand, type EngineReply } from './bridge.js';
export { engineText, openEngine, type Engine } from './engine.js';
export { openEdges, sceneFaces, sceneSize } from './replies.js';
export { stopError, wasStopped } from './stopped.js';
