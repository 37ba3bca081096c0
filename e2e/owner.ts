import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import { openApp, type App, type AppOptions } from './open_app.js';
import { startServices, type Services } from './services/services.js';

/** Opens the application with stand-ins for all outside services. Both are closed at the end of the test. */
export async function ownersApp(
  office?: object,
  answer?: AppOptions['answer'],
): Promise<{ app: App; services: Services }> {
  const dataDir = tempDir();
  if (office) writeFileSync(join(dataDir, 'state.json'), JSON.stringify(office));
  const services = await startServices();
  onTestFinished(() => services.close());
  const app = await openApp({ dataDir, services, answer });
  onTestFinished(async () => {
    await app.close();
  });
  return { app, services };
}
