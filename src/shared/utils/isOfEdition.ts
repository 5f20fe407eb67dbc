import type { ResourceTag } from '../records';

/** Whether a list, workspace or field has a tag of the edition, and so belongs to it. */
export const isOfEdition = (
  resource: { resourceTags?: readonly Pick<ResourceTag, 'appType'>[] | null } | null | undefined,
  appType: string | null | undefined,
): boolean => Boolean(resource?.resourceTags?.some((tag) => tag.appType === appType));
