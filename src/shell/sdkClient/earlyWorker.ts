import workerScript from '../../sdk/worker?worker&url';
import { buildConstants } from '../../shared/buildConstants';
import { sharedWorkerOptions, threadKey } from './threadNames';

/**
 * Starts the shared worker of the data SDK together with the page's script, so that it is ready when the first screen is rendered. If
 * the SDK does not run in a shared worker, `startSdk` starts it instead.
 */
function startWorker(): SharedWorker | null {
  const { environment, isMobileApp } = buildConstants;
  const isInShell = isMobileApp || 'tavrinElectron' in window || 'tavrinIsInsideElectron' in window || window.self !== window.top;
  if (environment === 'development' || isInShell || !window.SharedWorker) return null;
  try {
    return localStorage.getItem(threadKey) ? null : new SharedWorker(workerScript, sharedWorkerOptions);
  } catch {
    // the code that needs the worker tries again and reports the error
    return null;
  }
}

let worker = startWorker();

/** Returns the shared worker if it was started. Only one caller can use its port. */
export function takeEarlyWorker() {
  const early = worker;
  worker = null;
  return early;
}
