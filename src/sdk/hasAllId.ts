import type { AllId } from '../shared/records';

/** Whether the value is one of the record's three ids. The number 17 is an id, and the text "17" a short id. */
export const hasAllId = (
  { id, shortId, uuid }: { id?: unknown; shortId?: unknown; uuid?: unknown },
  allId: AllId | null | undefined,
): boolean => [id, shortId, uuid].includes(allId);
