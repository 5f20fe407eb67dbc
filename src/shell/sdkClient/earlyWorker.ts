import workerScript from '../../sdk/worker?worker&url';
import { buildConstants } from '../../shared/buildConstants';
import { sharedWorkerOptions, threadKey } from './threadNames';

/**
 * In an ordinary tab the data SDK has a shared worker. That one starts as soon as the page's script runs, and is ready when the
 * page has drawn its frame. In all other places `startSdk` starts it.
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

/** The worker that has started already. Its port has one owner. */
export function takeEarlyWorker() {
  const early = worker;
  worker = null;
  return early;
}
