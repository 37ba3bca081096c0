import { buildIfStale } from '../build/fresh.js';

export default buildIfStale;
