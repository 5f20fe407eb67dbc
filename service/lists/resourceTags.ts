import { apps } from '../../src/shared/editions';
import type { AppType, ResourceTag } from '../../src/shared/records';
import { caller } from '../http/caller';
import { boolean, type Check, fields, oneOf, optional, text } from '../http/parameters';

/** The edition of a tag. The default is the edition that sends the request. */
export const appTypes = oneOf(...(Object.keys(apps) as AppType[]));

const members = fields({ appType: optional(appTypes), tag: text, isOwner: optional(boolean) });
/** A tag as it is sent with a resource. */
export const givenTag: Check<ResourceTag> = (value, name) => ({ appType: caller().appType, ...members(value, name) });

/** The tags by which each edition recognizes its workspaces and lists. It does not show any without them. */
const defaultTags: Record<AppType, { workspace: string; list: string }> = {
  fendra: { workspace: 'workspace', list: 'list' },
  pemmo: { workspace: 'folder', list: 'list' },
  corvano: { workspace: 'folder', list: 'project' },
  murmo: { workspace: 'groupChat', list: 'chat' },
  quillory: { workspace: 'notebook', list: 'notes' },
  quessa: { workspace: 'workspace', list: 'results' },
  selvaro: { workspace: 'workspace', list: 'list' },
};

export const defaultTag = (kind: 'workspace' | 'list', appType: AppType): ResourceTag => ({
  appType,
  tag: defaultTags[appType][kind],
  isOwner: true,
});

/** Returns the tags of a new workspace or list. One of them marks the edition that owns it. */
export function firstTags(kind: 'workspace' | 'list', given: readonly ResourceTag[] | null | undefined): ResourceTag[] {
  if (!given?.length) return [defaultTag(kind, caller().appType)];
  const hasOwner = given.some(({ isOwner }) => isOwner);
  return given.map((tag, index) => (hasOwner || index > 0 ? tag : { ...tag, isOwner: true }));
}
