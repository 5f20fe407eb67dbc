import type { AllId } from '../shared/records';

/** Whether any of the record's three ids is this one. The number 17 is an id, the text "17" a short id. */
export const hasAllId = (
  { id, shortId, uuid }: { id?: unknown; shortId?: unknown; uuid?: unknown },
  allId: AllId | null | undefined,
): boolean => [id, shortId, uuid].includes(allId);
