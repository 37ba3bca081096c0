import tls from 'node:tls';
import { parentPort } from 'node:worker_threads';
import type { Node24 } from './network.js';

// This runs in a worker, because a Mac checks its trust in each certificate, which may take a second.
parentPort!.postMessage((tls as Node24).getCACertificates?.('system') ?? []);
