/*
 * Adds tags to workspaces, lists, fields and options of fields, and removes them again. Both
 * routes turn a wanted tag into an Edit, a function from the present tags to the new ones, and
 * edit() finds the resource, demands the right for it and applies the function. Adding has a
 * second step, takeFromOthers, which strips the same tag from sibling fields or options. The
 * affected workspace or list is then pushed or synced, to the sender as well.
 */
import { CODES, type ResourceTag, type ResourceTagChange } from '../../src/shared/records';
import { demand } from '../access/rights';
import { lists, workspaces } from '../db/tables';
import { fitEntries } from '../entries/fields';
import { found } from '../http/errors';
import { type Check, fields, integer, listOf, oneOf, optional, text } from '../http/parameters';
import { pushList, pushWorkspace, syncElements } from '../http/pushes';
import { route } from '../http/route';
import { changeElement, changeOptionTags } from '../lists/elementChanges';
import { allElementsOf, findElement } from '../lists/elements';
import { appTypes, givenTag } from '../lists/resourceTags';

const { resourceTypes: types } = CODES;

/**
 * Which id is needed depends on resourceType, so all four are optional here and the editing
 * functions pass them through found() when they use them.
 */
const place = fields({
  resourceType: oneOf(...Object.values(types)),
  appType: optional(appTypes),
  tag: text,
  workspaceId: optional(integer),
  listId: optional(integer),
  elementId: optional(integer),
  categoryId: optional(integer),
});
/**
 * The value is read by two checks. appType and tag come last, so the result of givenTag wins over
 * the plain reading in place.
 */
const change: Check<ResourceTagChange & ResourceTag> = (value, name) => {
  const { appType, tag } = givenTag(value, name);
  return { ...place(value, name), appType, tag };
};
const body = { resourceTags: listOf(change) };

type Change = ReturnType<typeof change>;
type Edit = (tags: readonly ResourceTag[]) => ResourceTag[];

/**
 * A tag is identified by both members together: the same text under two app types counts as two
 * tags.
 */
const isSame = (one: ResourceTag, other: ResourceTag) => one.appType === other.appType && one.tag === other.tag;
const without =
  (wanted: ResourceTag): Edit =>
  (tags) =>
    tags.filter((tag) => !isSame(tag, wanted));
/**
 * Adding is repeatable: a known tag yields an unchanged copy, a new one goes to the end. Only
 * appType and tag are stored, so the ids that came with the request stay out of the record.
 */
const withTag =
  ({ appType, tag }: ResourceTag): Edit =>
  (tags) =>
    tags.some((known) => isSame(known, { appType, tag })) ? [...tags] : [...tags, { appType, tag }];

function editElement(listId: number, elementId: number, edit: Edit): void {
  const element = findElement(listId, elementId, { removed: true });
  changeElement(element, { resourceTags: edit(element.resourceTags) });
  syncElements(listId, { toSender: true });
}

function editOption({ listId, elementId, categoryId }: Change, edit: Edit): void {
  // Must be read before the tags change, because fitEntries below is given both the new and the
  // earlier state of the field.
  const before = findElement(found(listId), found(elementId));
  const option = found(before.elementData.predefinedCategories?.find(({ id }) => id === categoryId));
  changeOptionTags(option.id, edit);
  fitEntries(findElement(before.listId, before.id), before);
  syncElements(before.listId, { toSender: true });
}

/**
 * Each branch demands its right before it writes. Fields and options share the right to update
 * list elements, and whatever is not a workspace, list or field is treated as an option.
 */
function edit(wanted: Change, change: Edit): void {
  if (wanted.resourceType === types.WORKSPACE) {
    const workspace = found(workspaces.get(wanted.workspaceId));
    demand('updateWorkspace', 'workspace', workspace.id);
    pushWorkspace('update', workspaces.update(workspace.id, { resourceTags: change(workspace.resourceTags) }), { toSender: true });
    return;
  }
  const list = found(lists.get(wanted.listId));
  if (wanted.resourceType === types.LIST) {
    demand('updateList', 'list', list.id);
    pushList('update', lists.update(list.id, { resourceTags: change(list.resourceTags) }), { toSender: true });
    return;
  }
  demand('updateListElements', 'list', list.id);
  if (wanted.resourceType === types.LIST_ELEMENT) editElement(list.id, found(wanted.elementId), change);
  else editOption(wanted, change);
}

/** Only one field of a list, and one option of a field, can have a tag. Removes it from the previous one. */
function takeFromOthers(wanted: Change): void {
  // Workspaces and lists match neither branch below, so several of them can carry the same tag.
  const { listId, elementId, categoryId, resourceType } = wanted;
  if (resourceType === types.LIST_ELEMENT) {
    for (const { id, resourceTags } of allElementsOf(found(listId))) {
      // Skips the field that has just received the tag. If field 7 gets a tag that field 3 holds,
      // only field 3 is edited.
      if (id !== elementId && resourceTags.some((tag) => isSame(tag, wanted))) editElement(found(listId), id, without(wanted));
    }
  }
  if (resourceType === types.CATEGORY) {
    const { predefinedCategories = [] } = findElement(found(listId), found(elementId)).elementData;
    for (const { id, resourceTags } of predefinedCategories) {
      // Reuses the request with another option's id, so editOption finds the sibling in the same
      // field.
      if (id !== categoryId && resourceTags.some((tag) => isSame(tag, wanted))) editOption({ ...wanted, categoryId: id }, without(wanted));
    }
  }
}

export default [
  route('POST /api/v1/users/me/resource-tags', 'user', {
    body,
    handle({ body }) {
      for (const wanted of body.resourceTags) {
        // This has to come first: edit() checks the rights, and takeFromOthers relies on that
        // without a check of its own. If edit() throws, the previous holder also keeps its tag.
        edit(wanted, withTag(wanted));
        takeFromOthers(wanted);
      }
    },
  }),
  route('DELETE /api/v1/users/me/resource-tags', 'user', {
    body,
    handle({ body }) {
      for (const wanted of body.resourceTags) edit(wanted, without(wanted));
    },
  }),
];
