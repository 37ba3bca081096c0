import tls from 'node:tls';
import { parentPort } from 'node:worker_threads';
import type { Node24 } from './network.js';

// On a Mac each certificate's trust is asked for: that may take a second.
parentPort!.postMessage((tls as Node24).getCACertificates?.('system') ?? []);
