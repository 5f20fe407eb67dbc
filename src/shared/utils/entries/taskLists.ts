/*
 * Matches a list's resource tags against the task interfaces of an edition; both predicates just
 * test whether this lookup finds one.
 */
import { apps, type Edition, type TaskInterface } from '../../editions';
import type { AppType, ResourceTag } from '../../records';

export type Tagged = { resourceTags?: readonly ResourceTag[] | null };

export function findTaskInterface(list: Tagged | null | undefined, appType: string): TaskInterface | undefined {
  const edition: Edition | undefined = apps[appType as AppType];
  const tasks = edition?.interfaces.tasks;
  // Tags are free to name anything, so `Object.hasOwn` keeps one like "constructor" from matching
  // an inherited property.
  const tag = tasks && list?.resourceTags?.find((candidate) => candidate.appType === edition.type && Object.hasOwn(tasks, candidate.tag));
  return tag && tasks[tag.tag];
}

export const isTaskList = ({ list, appType }: { list: Tagged | null | undefined; appType: string }): boolean =>
  Boolean(findTaskInterface(list, appType));

/**
 * Each tag is looked up under its own app type, so no current edition is needed.
 */
export const isTaskListInAnyApp = ({ list }: { list: Tagged | null | undefined }): boolean =>
  Boolean(list?.resourceTags?.some(({ appType }) => findTaskInterface(list, appType)));
