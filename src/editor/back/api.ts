export { editorLeft, sessionOf } from './open_sessions.js';
export type { EditSession } from './session.js';
