import type { ResourceTag } from '../records';

/** Whether a list, workspace or field belongs to the edition: then it carries one of its tags. */
export const isOfEdition = (
  resource: { resourceTags?: readonly Pick<ResourceTag, 'appType'>[] | null } | null | undefined,
  appType: string | null | undefined,
): boolean => Boolean(resource?.resourceTags?.some((tag) => tag.appType === appType));
