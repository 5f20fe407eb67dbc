import * as colors from './colors';
import * as dateRanges from './dates/dateRanges';
import * as dates from './dates/dates';
import * as durations from './dates/durations';
import * as recurrence from './dates/recurrence';
import { getUniversalMoment } from './dates/universalMoment';
import * as tasks from './entries/tasks';
import * as filterEntries from './filters/filterEntries';
import * as filterTrees from './filters/filterTrees';
import { matchesInModus } from './filters/matchesInModus';
import { firstScreenUtils } from './firstScreenUtils';
import * as markdownRows from './markdownRows';
import * as notifications from './notifications';
import * as replaceValues from './replaceValues';
import * as roleSorting from './roleSorting';

/** All functions that the page, the data SDK and the server share. */
export const TavrinSharedUtils = {
  ...firstScreenUtils,
  getUniversalMoment,
  ...dates,
  ...durations,
  ...dateRanges,
  ...recurrence,
  ...tasks,
  ...filterEntries,
  ...colors,
  ...filterTrees,
  ...markdownRows,
  ...notifications,
  ...replaceValues,
  ...roleSorting,
  matchesInModus,
};

export type SharedUtils = typeof TavrinSharedUtils;
