import * as colors from './colors';
import * as dateRanges from './dateRanges';
import * as dates from './dates';
import * as durations from './durations';
import * as filterEntries from './filterEntries';
import * as filterTrees from './filterTrees';
import { firstScreenUtils } from './firstScreenUtils';
import * as markdownRows from './markdownRows';
import { matchesInModus } from './matchesInModus';
import * as notifications from './notifications';
import * as recurrence from './recurrence';
import * as replaceValues from './replaceValues';
import * as roleSorting from './roleSorting';
import * as tasks from './tasks';
import { getUniversalMoment } from './universalMoment';

/** The functions that every part of the system uses alike, as one record. */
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
