import type { BuildConstants, SdkPort } from '../../sdk/types';
import { sharedWorkerOptions } from './threadNames';

export type ThreadName = 'main thread' | 'web worker' | 'shared worker';

/** At most one flag is true. If none is, a dedicated worker is used without checking for browser support. */
interface SdkThreadConfig {
  useMainThread: boolean;
  useWebWorker: boolean;
  useSharedWorker: boolean;
}

const threadConfig = (name: string): SdkThreadConfig => ({
  useMainThread: name === 'main thread',
  useWebWorker: name === 'web worker',
  useSharedWorker: name === 'shared worker',
});

export interface Surroundings {
  isInDevelopment: boolean;
  isInsideElectron: boolean;
  isInternetExplorer: boolean;
  isMobileApp: boolean;
  isOnIos: boolean;
  isInsideAnIframe: boolean;
}

/** Returns where the SDK runs, unless a developer has chosen otherwise. The last matching rule wins. */
export function defaultThread(surroundings: Surroundings): ThreadName {
  let thread: ThreadName = 'shared worker';
  if (surroundings.isInDevelopment || surroundings.isInsideElectron) thread = 'web worker';
  if (surroundings.isInternetExplorer) thread = 'main thread';
  if (surroundings.isMobileApp) thread = surroundings.isOnIos ? 'main thread' : 'web worker';
  if (surroundings.isInsideAnIframe) thread = 'web worker';
  return thread;
}

/** Returns the preferred thread, or the most similar one that the browser supports. */
export function offeredThread(preferred: string, browser: { SharedWorker?: unknown; Worker?: unknown }): SdkThreadConfig {
  let config = threadConfig(preferred);
  if (config.useSharedWorker && !browser.SharedWorker) {
    console.info('Your browser does not support shared workers. Falling back to web worker.');
    config = threadConfig('web worker');
  }
  if (config.useWebWorker && !browser.Worker) {
    console.info('Your browser does not support web workers. Falling back to main thread.');
    config = threadConfig('main thread');
  }
  return config;
}

/** In development the worker script is not built, so it reads its build constants from its URL. */
export function workerScriptUrl(globals: BuildConstants, isInLegacyBrowser: boolean): string {
  const script = isInLegacyBrowser ? globals.workerScript.replace(/(\.[^./]+)$/, '.legacy$1') : globals.workerScript;
  if (globals.environment !== 'development') return script;
  return `${script}${script.includes('?') ? '&' : '?'}globals=${encodeURIComponent(JSON.stringify(globals))}`;
}

export interface RunningSdk {
  worker: SharedWorker | Worker | Window;
  port: SdkPort;
  isInMainThread: boolean;
  /** Messages that are sent before it resolves would be lost. If it is undefined, the port queues them itself. */
  whenReady?: PromiseLike<unknown>;
}

interface StartOptions {
  config: SdkThreadConfig;
  scriptUrl: string;
  browser: Pick<typeof globalThis, 'SharedWorker' | 'Worker'>;
  /** A shared worker that is already running. */
  earlyWorker?: SharedWorker | null;
  /** Loads the SDK into the page. */
  loadIntoPage: () => PromiseLike<unknown>;
}

export function startSdk({ config, scriptUrl, browser, earlyWorker, loadIntoPage }: StartOptions): RunningSdk {
  if (!config.useMainThread) {
    try {
      if (config.useSharedWorker) {
        console.info('Using shared worker');
        const worker = earlyWorker ?? new browser.SharedWorker(scriptUrl, sharedWorkerOptions);
        worker.port.start();
        return { worker, port: worker.port, isInMainThread: false };
      }
      console.info('Using web worker');
      const worker = new browser.Worker(scriptUrl, { type: 'module', name: 'tavrin-sdk' });
      return { worker, port: worker, isInMainThread: false };
    } catch (error) {
      console.error(`Worker could not be initialized. Falling back to main thread. Error: ${(error as Error)?.message}`);
    }
  }
  console.info('Using main thread');
  return { worker: window, port: window, isInMainThread: true, whenReady: loadIntoPage() };
}
