import { keyBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { enrichmentTypes } from '../../shared/constants/activities';
import { moment } from '../../shared/dateTime';
import { hasFailed } from '../../shared/errorCodes';
import type { Activity } from '../../shared/records';
import type { QueuedAction } from '../../shell/contracts';
import type { ChatInput } from '../contracts';
import type { CommentTools } from './comments';
import { getQueuedComments } from './place';

export const availableEmojis = ['👍', '👎', '😄', '🎉', '😕', '❤️', '🚀', '👀'];

/** Follows the comments of a place that could not be sent, and offers to retry or discard them. */
export function followFailedComments($injector: Injector, scope: angular.IScope, place: ChatInput) {
  const store = $injector.get('TavrinStore');
  const failedActionsByActivity$ = ObservableValue.withOptions<Record<string, Pick<QueuedAction, 'uuid'>>>(
    {},
    { distinctUntilChanged: true },
  );

  function update() {
    const failed = getQueuedComments(store, place).filter(hasFailed);
    const marks = failed.map(({ uuid, identifiers }) => ({ uuid, commentUuid: identifiers.uuid }));
    failedActionsByActivity$.setValue(keyBy(marks, 'commentUuid'));
  }
  onScopeEnd(scope, store.onQueueChange(update));
  update();
  return failedActionsByActivity$.readOnly();
}

/** Actions on a message in a chat. */
export function makeMessageActions($injector: Injector, place: ChatInput, { getModel, isOwn }: CommentTools) {
  const store = $injector.get('TavrinStore');
  const files = $injector.get('TavrinFileService');
  const { getCurrentUserId } = $injector.get('AuthenticationService');

  const findOwnReaction = ({ reactions }: Activity, emoji: string) =>
    reactions?.find((reaction) => reaction.emoji === emoji && reaction.userId === getCurrentUserId());
  const findVoiceMessage = ({ enrichments }: Activity) =>
    enrichments?.find(({ type, file }) => type === enrichmentTypes.FILE && files.mimetypeIs.audio(file?.mimetype))?.file;

  function addReactionToActivity(activity: Activity, emoji: string) {
    if (isOwn(activity) || findOwnReaction(activity, emoji)) return undefined;
    return store.dispatch(getModel(activity).addReaction({ uuid: createUuid(), emoji }), { addToUndoStack: false });
  }

  return {
    addReactionToActivity,
    toggleReaction(activity: Activity, emoji: string) {
      const own = findOwnReaction(activity, emoji);
      return own
        ? store.dispatch(getModel(activity).deprecateReaction({ uuid: own.uuid }), { addToUndoStack: false })
        : addReactionToActivity(activity, emoji);
    },

    async openEntryModal({ listId, listEntryUUID: uuid }: Activity, options: { replyToActivity?: Activity } = {}) {
      const list = place.list$.getValue() ?? $injector.get('WorkspacesAndListsLiveCache').listsById$.getValue()[listId ?? -1];
      if (!list || !uuid) return;
      const ownEntry = place.listEntry$.getValue();
      const listEntry = ownEntry?.uuid === uuid ? ownEntry : await store.entry({ listId: list.id, uuid }).load();
      await ignoreCancel($injector.get('EntryService').openEntryModal({ list, listEntry, reloadListEntry: false, ...options }));
    },

    hasAudioEnrichment: (activity: Activity) => Boolean(findVoiceMessage(activity)),
    async downloadAudioEnrichment(activity: Activity) {
      const file = findVoiceMessage(activity);
      if (!file) return;
      const day = moment(activity.created_at).format('YYYY-MM-DD');
      const filename = [$injector.get('$translate').instant('VOICE_MESSAGE'), activity.userDisplayname, day].join('_');
      await files.downloadBlob({ blob: await files.downloadFileAsBlob(file, { format: 'mp3' }), filename });
    },
  };
}
