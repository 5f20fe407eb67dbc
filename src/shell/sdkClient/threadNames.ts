/** The storage key for the thread that a developer has selected. */
export const threadKey = 'tavrin-sdk-thread';

/** Tabs that start the same script with the same name share a worker. */
export const sharedWorkerOptions = { type: 'module', name: 'tavrin-sdk' } as const;
