import type { Injector } from '../../framework/injectables';
import { activityModes } from '../../shared/constants/activities';
import type { Activity, User } from '../../shared/records';
import { escapeHtml, escapeHtmlAndAngular, escapeMarkup } from '../../shared/utils/html';
import { shorten } from '../../shared/utils/text';
import type { ChatInput } from '../contracts';
import { type CommentTools, getQuotedValues, maxMessageLength, quote } from './comments';
import { getTranslateIdHead, isComment } from './place';

const entryWrap = ['<span class="tavrin-color-primary">#', '</span>'] as const;

/** Returns the texts in a chat's rows. In properties that end in HTML, user input is escaped. */
export function makeChatMessages($injector: Injector, { listEntry$, list$, workspace$ }: ChatInput, { decorate }: CommentTools) {
  const $translate = $injector.get('$translate');
  const chat = $injector.get('SharedChatService');
  const { getDisplayStringContainer } = $injector.get('CollectionService');

  function getSystemSentence(activity: Activity) {
    const isOfEntry = Boolean(activity.listEntryUUID) && activity.listEntryUUID === listEntry$.getValue()?.uuid;
    const mode = isOfEntry ? activityModes.LIST_ENTRY : activity.listId ? activityModes.LIST : activityModes.WORKSPACE;
    const color = escapeMarkup(chat.userColors$.getValue()[activity.userId ?? -1] ?? 'inherit');
    const { translateId, translateValues } = $injector.get('TavrinSharedActivityFormatter').getTranslationParamsForActivity({
      activity,
      userSettings: $injector.get('AuthenticationService').getUserSettings(),
      translateIdHead: getTranslateIdHead(mode),
      defaultValues: $injector.get('TavrinActivityService').getFormatterDefaults(list$.getValue()),
      wrapValues: {
        ...getQuotedValues($injector),
        entry: entryWrap,
        user: [`<span style="color:${color}"><span class="tavrin-chat-author">`, '</span></span>'],
      },
    });
    return $translate.instant(translateId, translateValues);
  }

  function getChatName() {
    const [entry, list, workspace] = [listEntry$.getValue(), list$.getValue(), workspace$.getValue()];
    if (entry) {
      const title = $injector.get('TavrinBadgeDisplay').getPrimaryDisplayString({ list, listEntry: entry });
      return entryWrap.join(getDisplayStringContainer(title, entry.id, { list, maxLength: 50 }).displayString);
    }
    const name = list?.name ?? (chat.isPrivateChatWorkspace(workspace) ? undefined : workspace?.name);
    return name && quote($injector, escapeHtml(shorten(name, 50)));
  }

  return {
    getChatMessageHTML(activity: Activity, { isNested, isExpanded }: { isNested: boolean; isExpanded: boolean }): string {
      const { message, enrichments } = activity;
      if (activity.deprecated_at) return $translate.instant('DELETED_COMMENT_MESSAGE');
      if (!isComment(activity)) return getSystemSentence(activity);
      if (!message) return isNested && enrichments?.length ? chat.getEnrichmentSummaryDisplayString(enrichments) : '';
      const text = isNested ? shorten(message.replace(/[\r\n]+/g, ' '), 50) : isExpanded ? message : shorten(message, maxMessageLength);
      // a typed "&lt;" is shown as such
      return decorate(escapeHtmlAndAngular(text.replaceAll('&', '&amp;')), { isShortened: isNested || text !== message });
    },

    getPrefixForNestedChat({ listEntryUUID, listEntryDisplayString, listEntryId, listId, listName }: Activity) {
      const list = list$.getValue();
      if (!listEntryUUID) return listId && !list ? shorten(listName, 50) : '';
      const options = { list, maxLength: 40, escapeHtmlAndAngular: false };
      return `#${getDisplayStringContainer(listEntryDisplayString, listEntryId, options).displayString}`;
    },

    /** Returns the first row of a chat, which shows who created it. */
    getCreationRow(usersById: Record<number, Pick<User, 'fullname'>>) {
      const resource = listEntry$.getValue() ?? list$.getValue() ?? workspace$.getValue();
      if (!resource) return null;
      const user = escapeHtml(usersById[resource.created_by ?? -1]?.fullname) || $translate.instant('STORE.USER_NOT_CACHED');
      const name = getChatName();
      const html = $translate.instant(name ? 'ACTIVITIES.USER_CREATED_CHAT' : 'ACTIVITIES.USER_CREATED_THIS_CHAT', { user, chat: name });
      return { html, timestamp: resource.created_at };
    },
  };
}
