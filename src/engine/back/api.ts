export { Bridge, EngineDied, type EngineCommand, type EngineReply } from './bridge.js';
export { engineText } from '../core/engine_text.js';
export { countBuilds, engineReady, ensureEngine, ensurePinned } from './engine.js';
export { inTheAir, openEdges, sceneFaces, sceneSize } from './replies.js';
export { EngineRun, NOT_SET_UP, Refusal, STOPPED_ANSWER, survive } from './run.js';
export { takeSpare, warmUp } from './spare.js';
