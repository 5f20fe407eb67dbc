import { inject } from '../../../framework/injectables';
import { graphIntervals } from '../../../shared/constants/aggregations';
import { moment } from '../../../shared/dateTime';
import { TavrinSharedUtils } from '../../../shared/utils';
import { TavrinSharedWorkerUtils } from '../../../shared/utils/workerUtils';
import type { Utils } from '../../contracts';
import { membersOfUtils, withEdition } from '../utilsService';

const units: unknown[] = Object.values(graphIntervals);

const dateRanges = {
  calculateMinimumAndMaximumDate({ minimum, maximum }, graphInterval) {
    const unit = (units.includes(graphInterval) ? graphInterval : graphIntervals.DAYS) as 'day';
    return { minimumDate: moment(minimum as any).startOf(unit), maximumDate: moment(maximum as any).endOf(unit) };
  },
  isDateBetweenMinMax(date, minimum, maximum) {
    const instant = moment(date as any);
    return !((minimum && instant.isBefore(minimum as any)) || (maximum && instant.isAfter(maximum as any)));
  },
} satisfies Partial<Utils>;

const { isTaskList, getListEntryNameForList, getUserSettingsForAppWithDefaults, ...sharedUtils } = TavrinSharedUtils;

/** These members need the date library, so they load with the first screen that shows a date. */
membersOfUtils.push(
  inject(['globals'], ({ appType }) => ({
    ...dateRanges,
    ...sharedUtils,
    ...TavrinSharedWorkerUtils,
    getTaskData: withEdition(appType, TavrinSharedUtils.getTaskData),
  })),
);
