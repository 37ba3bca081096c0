import { isRecord } from '../../../base/core/result.js';

/**
 * Reports an error to the back end. Text is sent only for real errors, because any other thrown value may hold
 * the owner's words.
 */
function errReport(error: unknown): void {
  const report =
    isRecord(error) && typeof error.message === 'string'
      ? {
          isError: true,
          name: String(error.name || 'Error'),
          message: error.message,
          stack: String(error.stack ?? ''),
        }
      : { isError: false };
  quietly(() => plm.z48.call('z48:errreport:error', report));
}

function quietly(call: () => Promise<unknown>): void {
  try {
    call().catch(() => {});
  } catch {
    // Reporting failed: there is nobody left to tell.
  }
}

addEventListener('error', (event) => {
  const { message, filename, lineno, colno } = event;
  quietly(() => plm.app.log(`${message} @ ${filename.split('/').pop()}:${lineno}`));
  const stack = `    at (${filename}:${lineno}:${colno})`;
  errReport((event.error as unknown) ?? { name: 'Error', message, stack });
});

addEventListener('unhandledrejection', ({ reason }: { reason: unknown }) => {
  const words = isRecord(reason) && reason.stack ? reason.stack : reason;
  quietly(() => plm.app.log(`unhandled: ${String(words).slice(0, 1500)}`));
  errReport(reason);
});
