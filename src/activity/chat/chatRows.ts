/** Rules for which rows a chat has, and what each of them shows. These are pure functions, which the component connects to the page. */
import { groupBy, memoize, sortBy } from 'lodash-es';
import { internalDateFormat } from '../../shared/constants/formats';
import { type Moment, moment } from '../../shared/dateTime';
import type { Activity, Reaction } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { isComment } from './place';

/** Minimum width in pixels for showing the author's image beside a message. */
export const wideChatWidth = 975;

export interface ChatContext {
  hasEntry: boolean;
  hasList: boolean;
  currentUserId: number | null | undefined;
  isPrivateChat: boolean;
  isOnPhone: boolean;
  availableWidth: number;
  /** Voice messages already include the author's image. */
  hasVoiceMessage(activity: Activity): boolean;
}

/** Returns whether this is a change, or a comment on an entry or list inside the place of the chat. */
export const isNested = (activity: Activity, { hasEntry, hasList }: Pick<ChatContext, 'hasEntry' | 'hasList'>) =>
  !isComment(activity) || (!hasEntry && Boolean(activity.listEntryUUID)) || (!hasList && Boolean(activity.listId));

const placeKeys = ['workspaceId', 'listId', 'listEntryUUID'] as const;
const isSamePlace = (one: Activity, other: Activity) => placeKeys.every((key) => (one[key] ?? null) === (other[key] ?? null));

/** `previous` is the previous row on the same day. */
export function getRowLayout(activity: Activity, previous: Activity | undefined, context: ChatContext) {
  const isSystem = !isComment(activity);
  const isOwn = activity.userId === context.currentUserId;
  const nested = isNested(activity, context);
  const startsRun = !previous || previous.userId !== activity.userId || isNested(previous, context) !== nested;
  const showArrow = !context.isOnPhone && !nested && startsRun;
  return {
    isSystem,
    isOwn,
    isNested: nested,
    showArrow,
    showUserName: !isOwn && !isSystem && !context.isPrivateChat && startsRun,
    showPrefix: nested && !isSystem && !(previous && isSamePlace(previous, activity)),
    showProfileImage: showArrow && !isOwn && context.availableWidth >= wideChatWidth && !context.hasVoiceMessage(activity),
  };
}

/** Groups activities by local calendar day, oldest first. */
export function groupByDay(activities: readonly Activity[]): [day: string, activities: Activity[]][] {
  const sorted = sortBy(activities, ({ created_at }) => new Date(created_at).getTime(), 'id');
  // formatting a date is slow, so only one activity of each day is formatted
  const days = groupBy(sorted, ({ created_at }) => new Date(created_at).toDateString());
  return Object.values(days).map((ofDay) => [moment(ofDay[0].created_at).format(internalDateFormat), ofDay]);
}

const nearDays: Record<number, TextId> = { [-1]: 'DATE_AND_TIME.YESTERDAY', 0: 'DATE_AND_TIME.TODAY', 1: 'DATE_AND_TIME.TOMORROW' };

const getDayFormat = memoize(
  (locale: string, year?: 'numeric') =>
    new Intl.DateTimeFormat(locale, { weekday: 'short', day: 'numeric', month: 'long', year, timeZone: 'UTC' }),
  (...key) => key.join(),
);

/** "We. 02. March", "Mi., 2. März", "3月2日(水)". */
function formatDay(day: Moment): string {
  const year = day.isSame(moment(), 'year') ? undefined : 'numeric';
  if (day.locale().startsWith('en')) return day.format(year ? 'dd. DD. MMMM YYYY' : 'dd. DD. MMMM');
  return getDayFormat(day.locale(), year).format(Date.UTC(day.year(), day.month(), day.date()));
}

export function getDayTitle(dayKey: string, translate: (id: TextId) => string) {
  const day = moment(dayKey, internalDateFormat);
  const translateId = nearDays[day.diff(moment().startOf('day'), 'days')];
  return translateId ? translate(translateId) : formatDay(day);
}

/** Groups reactions by emoji. The current user's reaction comes first in its group. */
export function getGroupedReactions(reactions: readonly Reaction[] | undefined, currentUserId: ChatContext['currentUserId']) {
  return sortBy(Object.entries(groupBy(reactions, 'emoji')), 0).map(([emoji, ofEmoji]) => ({
    emoji,
    currentUserReacted: ofEmoji.some(({ userId }) => userId === currentUserId),
    displayString: ofEmoji.length > 1 ? String(ofEmoji.length) : '',
    reactions: sortBy(ofEmoji, ({ userId }) => userId !== currentUserId),
  }));
}
