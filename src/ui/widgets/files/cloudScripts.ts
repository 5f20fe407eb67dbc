import { loadScript } from '../../../binding/utils/loadScript';
import { wait } from '../../../shared/utils/wait';

// biome-ignore lint/suspicious/noExplicitAny: the scripts of Dropbox, Google and Box have no types
export const globals: Record<string, any> = window;
const patience = 30_000;

function checkScriptUrl(scriptUrl: string) {
  if (!scriptUrl) throw new Error('This provider of files is not set up.');
}

/**
 * Loads a cloud provider's script and returns the global variable that it defines. Some scripts define it shortly after they were
 * loaded.
 */
export async function loadCloudScript(name: string, scriptUrl: string, attributes: Record<string, string> = {}) {
  if (globals[name]) return globals[name];
  checkScriptUrl(scriptUrl);
  await loadScript(scriptUrl, { attributes });
  const end = performance.now() + patience;
  while (!globals[name]) {
    if (performance.now() > end) throw new Error(`${name} did not start.`);
    await wait(20);
  }
  return globals[name];
}

const googleHandler = 'tavrinGoogleDriveHandler_OnGoogleApiLoaded';
let googleStart: Promise<void> | undefined;

/** Google's client calls a global function when it is ready, and then loads its other parts itself. */
export async function loadGoogleClient(scriptUrl: string, parts: readonly string[]) {
  if (!globals.gapi) {
    checkScriptUrl(scriptUrl);
    googleStart ??= new Promise<void>((resolve, reject) => {
      globals[googleHandler] = resolve;
      const url = new URL(scriptUrl, document.baseURI);
      url.searchParams.set('onload', googleHandler);
      loadScript(url.href).then(() => setTimeout(() => reject(new Error('gapi did not start.')), patience), reject);
    });
    try {
      await googleStart;
    } catch (error) {
      googleStart = undefined;
      throw error;
    }
  }
  const { gapi } = globals;
  for (const part of parts) {
    if (!gapi[part]) await new Promise((callback, onerror) => gapi.load(part, { callback, onerror }));
  }
  return gapi;
}
