/*
 * Adds date ranges and the shared helper functions to utils. The objects are spread in order and
 * later ones win, so the wrapped getTaskData at the end replaces the plain one.
 */
import { inject } from '../../../framework/injectables';
import { graphIntervals } from '../../../shared/constants/aggregations';
import { moment } from '../../../shared/dateTime';
import { TavrinSharedUtils } from '../../../shared/utils';
import { TavrinSharedWorkerUtils } from '../../../shared/utils/workerUtils';
import type { DateLike, Utils } from '../../contracts';
import { membersOfUtils, withEdition } from '../utilsService';

const units: unknown[] = Object.values(graphIntervals);

/** Also accepts dates of other libraries. */
const toMoment = (date: DateLike) => moment(typeof date === 'object' && 'toDate' in date ? date.toDate() : date);

const dateRanges = {
  calculateMinimumAndMaximumDate({ minimum, maximum }, graphInterval) {
    // An unknown or missing interval counts as days.
    const unit = (units.includes(graphInterval) ? graphInterval : graphIntervals.DAYS) as 'day';
    // startOf and endOf change a moment in place, which is harmless to the caller because toMoment
    // creates a new one.
    return { minimumDate: toMoment(minimum).startOf(unit), maximumDate: toMoment(maximum).endOf(unit) };
  },
  isDateBetweenMinMax(date, minimum, maximum) {
    const instant = toMoment(date);
    // Both ends belong to the range, and a missing bound does not limit it.
    return !((minimum && instant.isBefore(toMoment(minimum))) || (maximum && instant.isAfter(toMoment(maximum))));
  },
} satisfies Partial<Utils>;

/**
 * Takes three members out, so that spreading sharedUtils does not register them.
 */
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
