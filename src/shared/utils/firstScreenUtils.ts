import * as arrays from './arrays';
import { ChangeCallbackMixin } from './changeCallback';
import * as subentryPaths from './entries/subentryPaths';
import { isTaskList, isTaskListInAnyApp } from './entries/taskLists';
import * as html from './html';
import { isPositiveInteger } from './isPositiveInteger';
import * as names from './names';
import * as numbers from './numbers';
import * as settings from './settings';
import { sizeOfObjectInBytes } from './sizeOfObjectInBytes';
import * as text from './text';
import { validateParameters } from './validateParameters';

/** Helpers that the page needs at startup. They are small and do not use the date library. */
export const firstScreenUtils = {
  ChangeCallbackMixin,
  validateParameters,
  isPositiveInteger,
  sizeOfObjectInBytes,
  ...names,
  ...text,
  ...html,
  ...arrays,
  ...numbers,
  isTaskList,
  isTaskListInAnyApp,
  ...settings,
  ...subentryPaths,
};
