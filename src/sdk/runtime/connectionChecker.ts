import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { BuildConstants, ConnectionChecker, ConnectionReport, SdkEvent, UrlUtils } from '../types';
import { isWebPage } from './tavrinFetch';

interface Options {
  fetch: typeof globalThis.fetch;
  globals: Pick<BuildConstants, 'environment' | 'pretendToBeOffline'>;
  /** The browser's own online status. */
  isBrowserOnline: boolean;
  urlUtils: UrlUtils;
  emitEvent: (event: SdkEvent) => void;
}

const interval = 15_000;
const firstRetry = 200;
const patience = 5000;

/** Determines whether the server can be reached, by regular requests. All other components rely on it. */
export function makeConnectionChecker({ fetch, globals, isBrowserOnline, urlUtils, emitEvent }: Options): ConnectionChecker {
  const { pretendToBeOffline, environment } = globals;
  const startsOnline = !pretendToBeOffline && (environment === 'development' || isBrowserOnline);
  const report: ConnectionReport = { onLine: startsOnline, status: startsOnline ? 200 : -1 };
  const { onChange: onConnectionChanged, triggerChange } = ChangeCallbackMixin<ConnectionReport>();
  let latestChain = 0;

  async function requestStatus(): Promise<{ ok: boolean; status: number }> {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const controller = new AbortController();
    const tooLate = new Promise<{ ok: boolean; status: number }>((resolve) => {
      timer = setTimeout(() => {
        resolve({ ok: false, status: 408 });
        // browsers limit the number of connections, so a dead one must not block the next request
        controller.abort();
      }, patience);
    });
    const { signal } = controller;
    const response = fetch(urlUtils.getAbsolutePath('/alive?nostatus=true'), { signal }).then(
      (answer) => ({ ok: answer.ok && !isWebPage(answer), status: answer.status }),
      () => ({ ok: false, status: -1 }),
    );
    const { ok, status } = await Promise.race([response, tooLate]);
    clearTimeout(timer);
    return { ok, status };
  }

  async function check(): Promise<boolean> {
    if (!pretendToBeOffline) {
      const { ok, status } = await requestStatus();
      report.onLine = ok;
      report.status = status;
    }
    // notify even if nothing has changed, because callers may be waiting for the result
    triggerChange(report);
    return report.onLine;
  }

  /** Repeats the check until a newer series of checks has started. */
  async function run(chain: number, failedAttempts: number) {
    if (chain !== latestChain) return;
    const isOnline = await check();
    if (chain !== latestChain) return;
    const delay = isOnline ? interval : Math.min(firstRetry * 2 ** failedAttempts, interval);
    setTimeout(run, delay, chain, isOnline ? 0 : failedAttempts + 1);
  }

  function checkConnection() {
    latestChain++;
    void run(latestChain, 0);
  }

  onConnectionChanged(({ onLine, status }) => emitEvent({ name: 'onlineStatusChanged', onLine, status }));
  checkConnection();

  return { isOnline: () => report.onLine, onConnectionChanged, checkConnection };
}
