import type { SdkPort } from './types';

/** Not built yet: every request is answered with a failure that says so. */
function refuse(port: SdkPort) {
  port.addEventListener('message', ({ data }) => {
    if (data?.sentByTavrinSDK !== true || !data.messageId || !data.type.endsWith('Request')) return;
    port.postMessage({
      sentByTavrinSDK: true,
      type: data.type.replace('Request', 'Response'),
      messageId: data.messageId,
      error: { name: 'Error', message: 'The data SDK is not built yet.' },
    });
  });
  port.start?.();
}

if ('onconnect' in globalThis) {
  globalThis.addEventListener('connect', (event) => refuse((event as MessageEvent).ports[0]));
} else {
  refuse(globalThis as unknown as SdkPort);
}
