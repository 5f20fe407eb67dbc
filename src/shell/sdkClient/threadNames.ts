/** Under which a developer's choice of the thread is stored. */
export const threadKey = 'tavrin-sdk-thread';

/** Tabs that start the same script under the same name share one worker. */
export const sharedWorkerOptions = { type: 'module', name: 'tavrin-sdk' } as const;
