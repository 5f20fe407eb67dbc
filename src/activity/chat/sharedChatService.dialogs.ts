/*
 * Builds new comments and queues them in the store, and turns activities, users and attachments
 * into short texts for the chat. For a new comment, the pending attachments go through a payload
 * builder, the identifiers decide the action, and the store gets the result as one dispatch. The
 * action names and identifiers must match those that `getQueuedComments` filters by, or unsent
 * comments would not be found in the queue. The only state kept here is the colour of each user,
 * loaded once when the service is created.
 */
import { noop, shuffle, uniq } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { enrichmentTypes } from '../../shared/constants/activities';
import { categoryColors } from '../../shared/constants/lists';
import type { Enrichment } from '../../shared/records';
import { now } from '../../shared/utils/now';
import type { PendingEnrichment, SharedChatService } from '../contracts';

const { FILE, LINK, LIST_ENTRY } = enrichmentTypes;

/**
 * The first part selects a test in `mimetypeIs`, the second is the text for it. The first kind
 * that fits all attachments is used.
 */
const fileSummaries = [
  ['image', 'ACTIVITY_ENRICHMENTS.IMAGE_COUNT'],
  ['video', 'ACTIVITY_ENRICHMENTS.VIDEO_COUNT'],
  ['audio', 'ACTIVITY_ENRICHMENTS.AUDIO_COUNT'],
  ['pdf', 'ACTIVITY_ENRICHMENTS.PDF_FILE_COUNT'],
] as const;

lazyModule('tavrin.dialogs').factory(
  'SharedChatService',
  inject(
    ['$injector', '$translate', 'AuthenticationService', 'TavrinActivityService', 'TavrinStore', 'TavrinUrlService'],
    ($injector, $translate, AuthenticationService, TavrinActivityService, TavrinStore, urls): SharedChatService => {
      const userColors$ = ObservableValue<Record<number, string>>({});
      // Shuffled once per service, so a user keeps the colour until the app is reloaded. Users
      // beyond the number of colours share them: with 10 colours, the user at index 10 gets the
      // colour at index 0.
      const colors = shuffle(categoryColors.filter((color) => !color.showOnlyInExtendedPicker).map(({ colorHex }) => colorHex));
      TavrinStore.users()
        .load()
        .then((users) => userColors$.setValue(Object.fromEntries(users.map(({ id }, index) => [id, colors[index % colors.length]]))))
        // then the names have no colours
        .catch(noop);

      // The defaults apply to undefined values only, so an attachment that already has a `uuid`
      // keeps it. A file that has a `fileId` is sent as a reference, any other file as a blob with
      // a UUID of its own.
      function toPayload({ uuid = createUuid(), created_at = now(), type, data, ...rest }: PendingEnrichment) {
        const common = { uuid, created_at, type, data };
        if (type === LIST_ENTRY) return { ...common, listId: rest.listId, listEntryUUID: rest.listEntryUUID };
        if (type !== FILE) return common;
        return rest.fileId
          ? { ...common, fileId: rest.fileId }
          : { ...common, fileBlob: rest.file, fileUUID: rest.fileUUID ?? createUuid() };
      }

      // Two images give the image text, but an image and a PDF give the general one, because a
      // kind must fit all attachments. A file without a mimetype fits no kind. An empty array
      // passes the first check and would count as list entries, so callers check the length
      // before.
      function getSummaryId(enrichments: readonly Enrichment[]) {
        if (enrichments.every(({ type }) => type === LIST_ENTRY)) return 'ACTIVITY_ENRICHMENTS.LIST_ENTRY_COUNT';
        const { mimetypeIs } = $injector.get('TavrinFileService');
        const summary = fileSummaries.find(([kind]) => enrichments.every(({ file }) => file?.mimetype && mimetypeIs[kind](file.mimetype)));
        return summary?.[1] ?? 'ACTIVITY_ENRICHMENTS.ENRICHMENT_COUNT';
      }
      const getEnrichmentSummaryDisplayString = (enrichments: readonly Enrichment[]) =>
        $translate.instant(getSummaryId(enrichments), { count: enrichments.length });

      function parseUrlsFromText(text: unknown) {
        if (typeof text !== 'string') return [];
        const found = text.match(urls.getURLRegExp({ httpOnly: true })) ?? [];
        const isOnOtherSite = (url: string) =>
          url.search(urls.getURLRegExp({ httpOnly: true, allowLocalhost: false, allowIps: false })) === 0;
        // this app may itself run on localhost or an IP address
        const matches = found.filter((url) => isOnOtherSite(url) || urls.isInAppUrl(url) || urls.parseEntryUrl(url));
        return uniq(matches.map((url) => (url.startsWith('www.') ? `https://${url}` : url)));
      }

      // Being async, this turns an error in the lookup into a rejection too, which the caller
      // swallows, so a sound problem cannot stop the comment.
      async function playSentSound() {
        const SoundService = $injector.get('SoundService');
        if (SoundService.isSoundEnabled()) await SoundService.playMessageSentSound();
      }

      return {
        userColors$: userColors$.readOnly(),
        getEnrichmentSummaryDisplayString,
        parseUrlsFromText,
        parseLinkEnrichmentsFromText: (text) => parseUrlsFromText(text).map((url) => ({ uuid: createUuid(), type: LINK, data: { url } })),
        parseEntryUrl: (url) => urls.parseEntryUrl(url),
        isPrivateChatWorkspace: (workspace) => Boolean(workspace && $injector.get('SharedAppLogic').isPrivateChatWorkspace(workspace)),

        createComment({ message, enrichments, parentUUID = null, listId, listEntryUuid, workspaceId }) {
          // Null means that there is nothing to send or no place to send it to.
          if ((!message && enrichments.length === 0) || (!listId && !workspaceId)) return null;
          const uuid = createUuid();
          const payload = { message, created_at: now(), parentUUID, enrichments: enrichments.map(toPayload) };
          // The narrowest place wins, as a comment on an entry also carries the `listId` of its
          // list. Callers that pass `listEntryUuid` must pass `listId` as well, because the
          // assertion checks nothing at runtime.
          const target = listEntryUuid
            ? ({ action: 'CREATE_LIST_ENTRY_COMMENT', identifiers: { uuid, listId: listId!, listEntryUuid } } as const)
            : listId
              ? ({ action: 'CREATE_LIST_COMMENT', identifiers: { uuid, listId } } as const)
              : ({ action: 'CREATE_WORKSPACE_COMMENT', identifiers: { uuid, workspaceId: workspaceId! } } as const);
          // browsers may block the sound
          playSentSound().catch(noop);
          // uploads must not delay the user's other changes
          const priority = enrichments.some(({ type }) => type === FILE) ? -1 : 0;
          // others may have read the comment already, so undo skips it and reverts the change before it
          return TavrinStore.dispatch({ ...target, payload }, { priority, manualErrorHandling: true, addToUndoStack: false });
        },

        openChatForActivity({ listShortId, listEntryShortId, workspaceShortId }) {
          const options = { reload: true };
          // Checked before the list, because an activity of an entry can have the short ids of
          // both.
          if (listEntryShortId) return urls.goToEntryState({ listShortId, entryAllId: listEntryShortId, options });
          if (listShortId) return urls.goToListState({ listShortId, options });
          if (workspaceShortId) return urls.goToWorkspaceState({ workspaceShortId, options });
          throw new Error('openChat: Unexpected format of activity object.');
        },
        openChatForWorkspace: ({ shortId }) => urls.goToWorkspaceState({ workspaceShortId: shortId }),

        getCommentDisplayString(activity) {
          if (!activity) return '';
          if (activity.deprecated_at) return $translate.instant('DELETED_COMMENT_MESSAGE');
          // Attachments take precedence over the text: a message with two images is shown as the
          // image count alone.
          return activity.enrichments?.length ? getEnrichmentSummaryDisplayString(activity.enrichments) : (activity.message ?? '');
        },

        getUserStringForActivity(activity) {
          if (!activity) return '';
          if (!activity.userId) return TavrinActivityService.getActivityProviderName(activity);
          if (activity.userId === AuthenticationService.getCurrentUserId()) return $translate.instant('YOU');
          return activity.userDisplayname || $translate.instant('STORE.USER_NOT_CACHED');
        },
      };
    },
  ),
);
