/*
 * Widens two dates to whole graph intervals, and tests whether a date lies within optional bounds.
 */
import { inject } from '../../framework/injectables';
import { graphIntervals } from '../../shared/constants/aggregations';
import { moment } from '../../shared/dateTime';
import type { Utils } from '../contracts';

const units: unknown[] = Object.values(graphIntervals);

export default inject(
  [],
  () =>
    ({
      calculateMinimumAndMaximumDate({ minimum, maximum }, graphInterval) {
        // Unknown intervals count as days, so the range then runs from midnight to the last
        // millisecond of the final day.
        const unit = (units.includes(graphInterval) ? graphInterval : graphIntervals.DAYS) as 'day';
        return { minimumDate: moment(minimum as any).startOf(unit), maximumDate: moment(maximum as any).endOf(unit) };
      },
      isDateBetweenMinMax(date, minimum, maximum) {
        const instant = moment(date as any);
        // A missing bound does not limit, and a date equal to a bound is inside.
        return !((minimum && instant.isBefore(minimum as any)) || (maximum && instant.isAfter(maximum as any)));
      },
    }) satisfies Partial<Utils>,
);
