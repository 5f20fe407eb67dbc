import * as arrays from './arrays';
import { ChangeCallbackMixin } from './changeCallback';
import * as colors from './colors';
import * as dateRanges from './dateRanges';
import * as dates from './dates';
import * as durations from './durations';
import * as filterEntries from './filterEntries';
import * as filterTrees from './filterTrees';
import * as html from './html';
import { isPositiveInteger } from './isPositiveInteger';
import * as markdownRows from './markdownRows';
import { matchesInModus } from './matchesInModus';
import * as names from './names';
import * as notifications from './notifications';
import * as numbers from './numbers';
import * as recurrence from './recurrence';
import * as replaceValues from './replaceValues';
import * as roleSorting from './roleSorting';
import * as settings from './settings';
import { sizeOfObjectInBytes } from './sizeOfObjectInBytes';
import * as subentryPaths from './subentryPaths';
import * as tasks from './tasks';
import * as text from './text';
import { getUniversalMoment } from './universalMoment';
import { validateParameters } from './validateParameters';

/** The functions that every part of the system uses alike, as one record. */
export const TavrinSharedUtils = {
  getUniversalMoment,
  ChangeCallbackMixin,
  validateParameters,
  isPositiveInteger,
  sizeOfObjectInBytes,
  ...names,
  ...text,
  ...html,
  ...arrays,
  ...numbers,
  ...dates,
  ...durations,
  ...dateRanges,
  ...recurrence,
  ...tasks,
  ...settings,
  ...notifications,
  ...roleSorting,
  ...filterTrees,
  matchesInModus,
  ...filterEntries,
  ...subentryPaths,
  ...colors,
  ...replaceValues,
  ...markdownRows,
};

export type SharedUtils = typeof TavrinSharedUtils;
