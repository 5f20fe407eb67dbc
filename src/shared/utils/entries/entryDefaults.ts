import { cloneDeep } from 'lodash-es';
import { dateElementBusinessDataNow } from '../../constants/formats';
import type { MomentInput } from '../../dateTime';
import type { ListElement } from '../../records';
import { toDayString } from '../dates/dates';
import { getUniversalMoment } from '../dates/universalMoment';

/** Formats a date for a field: as a timestamp if it has a time, otherwise as the day in the device's time zone. */
export const toISODateString = ({ date, hasTime }: { date: MomentInput; hasTime?: unknown }): string =>
  hasTime ? getUniversalMoment()(date).toISOString() : toDayString(date);

/** Returns the default values of a field in a new entry. */
export function getEntryDefaultsForElement({ uuid, businessData }: Pick<ListElement, 'uuid' | 'businessData'>): Record<string, unknown> {
  const defaults: Record<string, unknown> = {};
  for (const [property, value] of Object.entries(businessData ?? {})) {
    const isNow = property === 'date' && value === dateElementBusinessDataNow;
    defaults[`${uuid}_${property}`] = isNow ? toISODateString({ date: new Date(), hasTime: businessData.hasTime }) : cloneDeep(value);
  }
  return defaults;
}
