import type { AppType, Notification, UserSettings } from '../../shared/records';

type ChannelsByTrigger = Record<string, Record<string, boolean | undefined> | undefined>;

export const getChannelsByTrigger = (settings: UserSettings): ChannelsByTrigger =>
  (settings.notificationSettings ?? {}) as ChannelsByTrigger;

export const isChannelOn = (settings: UserSettings, triggerId: string, uiTypeId: string): boolean =>
  getChannelsByTrigger(settings)[triggerId]?.[uiTypeId] === true;

export const isShownTo = ({ receiverId, isMuted, appTypes }: Notification, userId: number | undefined, appType: AppType): boolean =>
  receiverId === userId && isMuted !== true && Boolean(appTypes?.includes(appType));
