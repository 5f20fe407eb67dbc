import { sortBy } from 'lodash-es';
import { apps } from '../../shared/editions';
import type { AppType, ResourceTag } from '../../shared/records';

type Tagged = { resourceTags?: readonly ResourceTag[] | null };

export interface AppRow {
  type: AppType;
  name: string;
  isCurrentApp: boolean;
  isConnected: boolean;
  isOwner: boolean;
  canTransferOwnership: boolean;
}

export const isOwnedByApp = ({ resourceTags }: Tagged, type: AppType) =>
  resourceTags?.some(({ appType, isOwner }) => appType === type && isOwner === true) ?? false;

export const getOwnerAppType = ({ resourceTags }: Tagged) => resourceTags?.find(({ isOwner }) => isOwner === true)?.appType;

const transferableApps: readonly AppType[] = ['fendra', 'corvano', 'pemmo'];

/** Ownership can only be transferred between three editions, and an inbox always stays in Pemmo. */
function mayTransfer(list: Tagged, target: AppType) {
  const source = getOwnerAppType(list);
  if (!source || source === target || ![source, target].every((type) => transferableApps.includes(type))) return false;
  const { inbox } = apps.pemmo.resourceTags.lists;
  return !(source === 'pemmo' && list.resourceTags?.some(({ appType, tag }) => appType === 'pemmo' && tag === inbox));
}

/** Only the general edition can include lists of other editions. */
const openToLists: AppType = 'fendra';

/** Returns the editions to which a list is or can be connected: the owner, the current edition, other connected ones, and the rest. */
export function getAppRows(list: Tagged, currentApp: AppType, getName: (type: AppType) => string): AppRow[] {
  const rows = Object.values(apps).flatMap((edition): AppRow[] => {
    const { type } = edition;
    const isCurrentApp = type === currentApp;
    const isConnected = list.resourceTags?.some(({ appType }) => appType === type) ?? false;
    const isOwner = isOwnedByApp(list, type);
    const isOffered = type === openToLists && !isCurrentApp && !edition.hiddenInAppSelection;
    if (!isConnected && !isOffered) return [];
    const canTransferOwnership = isConnected && !isOwner && mayTransfer(list, type);
    return [{ type, name: getName(type), isCurrentApp, isConnected, isOwner, canTransferOwnership }];
  });
  return sortBy(rows, [(row) => !row.isOwner, (row) => !row.isCurrentApp, (row) => !row.isConnected, 'name']);
}
