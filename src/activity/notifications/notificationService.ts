/*
 * Keeps the current user's new notifications, announces freshly created ones, and turns
 * notifications into texts, senders and navigation. The store fills the minimal records through a
 * subscription and an initial load; both pass through show, whose version counter settles which of
 * them wins. Pushes over the socket take a separate path: they are checked against the settings
 * and handed to the onNewNotification callbacks without touching the kept records. Formatting
 * reads the user settings at the time of the call.
 */
import { filter, isEmpty, isNil, omitBy, pick } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { WrapValues } from '../../shared/activityFormatter';
import { activityTypes, notificationTypes } from '../../shared/constants/activities';
import type { MinimalNotification, Notification } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { escapeMarkup } from '../../shared/utils/html';
import { buildInitialsFromFullname } from '../../shared/utils/names';
import type { CommentToShow, NotificationService } from '../contracts';
import { onUserChange } from '../onUserChange';
import { isShownTo } from './rules';

const { TYPE, CREATED_IN } = activityTypes;

const wrapEach = (names: string[], before: string, after: string): WrapValues =>
  Object.fromEntries(names.map((name) => [name, [before, after]]));
/**
 * Names of people, entries and elements appear bold in a row, other names in quotation marks. The
 * list is absent here because getNotificationHtml adds it as a link when it can.
 */
const rowWrapValues = {
  ...wrapEach(['sender', 'user', 'entry', 'element'], '<span class="tavrin-bold-text">', '</span>'),
  ...wrapEach(['workspace', 'message', 'title', 'added', 'removed', 'from', 'to', 'checklist', 'checklistItem'], '"', '"'),
};

/**
 * Parsing the text, rather than cutting out tags, also decodes entities, so an escaped ampersand
 * comes out as a plain one.
 */
const toPlainText = (html: string) => new DOMParser().parseFromString(html, 'text/html').body.textContent;

/**
 * Private chats have no place to name, whatever createdIn says, so they are checked first. An
 * unknown createdIn also yields undefined, and the title then consists of the sender alone.
 */
function getPlaceOfComment({ notificationType, activityCreated_in: createdIn, ...names }: Notification): string | undefined {
  if (notificationType === notificationTypes.PRIVATE_CHAT) return undefined;
  if (createdIn === CREATED_IN.WORKSPACE) return names.workspaceName;
  if (createdIn === CREATED_IN.LIST) return names.listName;
  return createdIn === CREATED_IN.LIST_ENTRY ? names.listEntryDisplayString : undefined;
}

module('tavrin.notifications').factory(
  'NotificationService',
  inject(
    ['$injector', '$rootScope', '$translate', 'AuthenticationService', 'TavrinStore', 'TavrinUrlService', 'appConfig', 'globals'],
    ($injector, $rootScope, $translate, AuthenticationService, TavrinStore, TavrinUrlService, appConfig, globals): NotificationService => {
      const model = TavrinStore.minimalNewNotifications();
      const minimalNewNotifications$ = ObservableValue<MinimalNotification[]>([]);
      const areLoading$ = ObservableValue(false);
      const commentToShow$ = ObservableValue<CommentToShow | null>(null);
      const newNotifications = ChangeCallbackMixin<Notification>();

      /** Incremented by everything that makes a running load outdated. */
      let version = 0;
      // Each call outdates a load that is still running. If a load starts at version 4 and the
      // subscription delivers records meanwhile, the version is 5 when the load returns, and its
      // older result is ignored.
      function show(notifications: MinimalNotification[] | null | undefined) {
        version += 1;
        minimalNewNotifications$.setValue(notifications ?? []);
      }

      async function load() {
        const requested = version;
        areLoading$.setValue(true);
        try {
          const loaded = await model.load();
          if (requested === version) show(loaded);
        } catch (error) {
          console.warn('The new notifications could not be loaded; the next synchronization brings them.', error);
        }
        areLoading$.setValue(false);
      }

      model.subscribe(show);
      onUserChange(AuthenticationService, (userId) => {
        // Must precede the load: it removes the previous user's records and raises the version, so
        // that user's pending response is dropped, while the new load starts from the raised
        // number.
        show([]);
        if (userId) void load();
      });
      $rootScope.$on('socket::push::notifications', (_event, { action, data }) => {
        // Pushes about changes to existing notifications must not appear as new ones.
        if (action !== 'create') return;
        const { notificationSettingsPerList: perList } = AuthenticationService.getUserSettings();
        for (const notification of data ?? []) {
          // What the settings only keep out of the list of notifications can still appear as a toast or on the desktop.
          const isMuted = Boolean(perList?.[notification.listId!]?.muted_at);
          // The check uses a copy whose isMuted reflects the list's current muted_at instead of
          // the flag that came with the push; callbacks receive the original. A notification
          // without a list finds no settings and counts as not muted.
          if (isShownTo({ ...notification, isMuted }, AuthenticationService.getCurrentUserId(), globals.appType))
            newNotifications.triggerChange(notification);
        }
      });

      const getProviderName = ({ provider }: Notification) =>
        $injector.get('TavrinActivityService').getActivityProviderName({ originProvider: provider });

      // Shared by the plain message and the row; they differ in the wrapValues, which the plain
      // message omits. The services are fetched at the call, so this service can be created before
      // they are.
      function toHtml(notification: Notification, wrapValues?: WrapValues): string {
        const { translateId, translateValues } = $injector.get('TavrinSharedActivityFormatter').getTranslationParamsForNotification({
          notification,
          wrapValues,
          userSettings: AuthenticationService.getUserSettings(),
          defaultValues: $injector.get('TavrinActivityService').getFormatterDefaults(),
        });
        return $translate.instant(translateId ?? 'NOTIFICATIONS.TEXTS.UNKNOWN', translateValues);
      }

      // The condition is a lodash pattern: listId 7 selects the records of that list, and the
      // default empty object selects all.
      const getNewNotifications: NotificationService['getNewNotifications'] = (wanted = {}) =>
        filter(minimalNewNotifications$.getValue(), wanted);

      return {
        minimalNewNotifications$: minimalNewNotifications$.readOnly(),
        minimalNewNotificationsAreLoading$: areLoading$.readOnly(),
        commentToShow$,
        onChange: (callback) => minimalNewNotifications$.onChange(() => callback()),
        onNewNotification: newNotifications.onChange,
        getNewNotifications,
        getNewNotificationsCount: (wanted) => getNewNotifications(wanted).length,

        markAsRead(selection) {
          // without any condition, the server would mark every notification as read
          const where = omitBy(pick(selection, 'notificationId', 'workspaceId', 'listId', 'listEntryId', 'activityType'), isNil);
          if (isEmpty(where)) {
            throw new Error('You have to specify either a specific notificationId, the activityType or a workspaceId/listId/listEntryId');
          }
          // the SDK reverts the change if it fails
          return TavrinStore.dispatch(model.markAsRead({ where }), { failSilently: true, addToUndoStack: false }).catch(() => {});
        },

        openNotification(notification) {
          // A handler from the app context takes over completely; not even commentToShow$ is set
          // then.
          const handler = appConfig.getInContext('notificationClickHandler');
          if (handler) return handler(notification);
          const { workspaceShortId, listId, listShortId, listEntryShortId, listEntryId, activityId, activityType } = notification;
          if (activityId && activityType === TYPE.COMMENT)
            commentToShow$.setValue({ listId, listEntryId: listEntryId ?? null, activityId });
          // Goes from the most specific target to the least: entry, list, workspace. An entry
          // needs both short ids, its own and that of its list.
          if (listShortId && listEntryShortId) return TavrinUrlService.goToEntryState({ listShortId, entryAllId: listEntryShortId });
          // An entry id without a short id means there is no entry to open. The user is told so,
          // and the code goes on to the list. A notification about the deletion itself needs no
          // such message.
          if (listEntryId && !listEntryShortId && activityType !== TYPE.DELETED_AT) {
            // the entry has been deleted; its list may already be open, so that nothing else would happen
            const ToastService = $injector.get('ToastService');
            ToastService.create({ type: ToastService.ERROR, message: $translate.instant('ENTRY_NOT_FOUND') });
          }
          if (listShortId) return TavrinUrlService.goToListState({ listShortId });
          if (workspaceShortId) return TavrinUrlService.goToWorkspaceState({ workspaceShortId });
          return console.warn('Unhandled notification click:', notification);
        },

        formatNotification(notification) {
          if (notification.activityType !== TYPE.COMMENT) return { message: toPlainText(toHtml(notification)) };
          // Without a sender id the comment came from a provider, whose name is used. A comment by
          // Ann in the list Groceries gets the title Ann (Groceries).
          const sender = notification.senderId ? notification.senderDisplayname || 'Unknown User' : getProviderName(notification);
          const place = getPlaceOfComment(notification);
          return { title: place ? `${sender} (${place})` : sender, message: notification.activityMessage ?? '' };
        },

        getNotificationHtml(notification) {
          const { listShortId } = notification;
          // The address goes into an attribute and is therefore escaped. Without a short id the
          // spread below adds nothing, and the list name stays unlinked.
          const link =
            listShortId && wrapEach(['list'], `<a href="${escapeMarkup(TavrinUrlService.getListHref({ listShortId }))}">`, '</a>');
          return toHtml(notification, { ...rowWrapValues, ...link });
        },

        getNotificationUser(notification) {
          // Notifications without a sender get a made-up user named after the provider. Its id of
          // -1 must not be used to look up a real user.
          if (!notification.senderId) {
            const displayname = getProviderName(notification);
            return { id: -1, displayname, initials: buildInitialsFromFullname(displayname), isImagePreferred: false };
          }
          return {
            id: notification.senderId,
            displayname: notification.senderDisplayname,
            imageLink: notification.senderImageLink,
            initials: notification.senderInitials,
            username: notification.senderUsername,
            isImagePreferred: notification.senderIsImagePreferred,
          };
        },
      };
    },
  ),
);
