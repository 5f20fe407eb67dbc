const names = ['QuotaExceededError', 'QUOTA_EXCEEDED_ERR', 'NS_ERROR_DOM_QUOTA_REACHED'];

/** Whether a write failed because the browser's storage is full. */
export const isQuotaExceededError = (error: unknown): boolean =>
  names.includes((error as { name?: string } | null | undefined)?.name ?? '');
