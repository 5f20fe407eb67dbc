import { type AppType, ELEMENT_CATEGORIES, type List } from '../../src/shared/records';
import { getTaskData } from '../../src/shared/utils/entries/tasks';
import { caller } from '../http/caller';
import { elementsOf } from '../lists/elements';

/** The task field of a list with its states, or null when the list is no task list in this edition. */
export const taskDataOf = (list: List, appType: AppType = caller().appType) =>
  getTaskData({ list, listElements: elementsOf(list.id), elementcategories: ELEMENT_CATEGORIES, appType });

/** The same for the edition to which the list belongs, whoever is asking. */
export const ownTaskDataOf = (list: List) => taskDataOf(list, list.resourceTags.find(({ isOwner }) => isOwner)?.appType);
