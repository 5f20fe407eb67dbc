/*
 * Connects the comment field and its buttons with the shared `ChatInput`, which holds the text,
 * the attachments, the reply target and the recorder. Files, drawings, entries, pasted links and
 * recordings all become pending attachments there, and sending calls `create` on the same object.
 * The controller itself remembers little more than the field's element and its last caret
 * position. While the user types or records, it also tells others about it through the model of
 * the place. That model and the draft's key are determined once at the start, so the place must be
 * known by then.
 */
import '/templates/shared/chat/attachments.css';
import { noop, throttle } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { PickedFile } from '../../files/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { broadcastTypes } from '../../shared/constants/activities';
import { newCommentPart, type TextKey } from '../../shared/utils/texts/textPlace';
import type { ChatInput, PendingEnrichment } from '../contracts';
import { toLinkCard } from './linkCard';
import { makePendingEnrichments } from './pendingEnrichments';
import { getPlaceModel } from './place';
import { makeVoiceRecording } from './voiceRecording';

const field = '.tavrin-ui-activities-comment-input';

/** iOS closes its keyboard when a button receives the focus, unless another text field gets it immediately. */
function keepKeyboardOpen(refocus: () => void) {
  // The element must be in the document and not hidden by `display: none`, or it could not take
  // the focus. It is therefore made invisible by its opacity and height.
  const standIn = document.createElement('input');
  standIn.setAttribute('tavrin-mobile-accessory-bar', 'false');
  Object.assign(standIn.style, { position: 'absolute', opacity: '0', height: '0' });
  document.body.append(standIn);
  standIn.focus();
  setTimeout(() => {
    refocus();
    standIn.remove();
  }, 100);
}

/** Comments on workspaces and users belong to no list. */
function findDraftPlace({ listEntry$, list$, getUniqueKey }: ChatInput): TextKey {
  const listId = list$.getValue()?.id;
  // A draft on the list itself has an undefined `uuid`, which tells it apart from drafts on the
  // entries of that list.
  return listId ? { listId, uuid: listEntry$.getValue()?.uuid, part: newCommentPart, isNew: true } : getUniqueKey('--message');
}

lazyModule('tavrin.dialogs').component('tavrinChatCommentInput', {
  templateUrl: '/templates/shared/chat/tavrin-chat-comment-input',
  controller: inject(
    ['$attrs', '$element', '$injector', '$scope', 'SharedChatService', 'TavrinFileService', 'tavrinLazyLoad', 'utils'],
    ($attrs, $element, $injector, $scope, chat, files, { makeDialog }, utils) => {
      const { chatInputLogic: input, autofocus } = $injector.get('tavgularComponentBindings')<{
        chatInputLogic: ChatInput;
        autofocus?: boolean;
      }>($scope, $attrs, { chatInputLogic: '*', autofocus: '*' });
      const SoundService = $injector.get('SoundService');
      const phoneFiles = $injector.get('TavrinMobileFileService');
      const isOnMobile = $injector.get('tavrinIsOnMobile');
      const { selectFiles, addEntryEnrichment, removeCommentEnrichment, addLinksOfText } = makePendingEnrichments($injector, input);
      // A finished recording takes the same way as a chosen file.
      const recording = makeVoiceRecording($injector, $scope, input, (file) => selectFiles([file]));
      input.isShown$.setValue(true);
      onScopeEnd($scope, () => input.isShown$.setValue(false));
      const commentInputElement$ = ObservableValue<JQLite | null>(null);
      const focus = () => commentInputElement$.getValue()?.[0].focus();
      /** The position of the caret when the input lost the focus. */
      let caretPosition: number | undefined;

      // Null in a user's feed, where `broadcast` then does nothing. In the other modes this throws
      // if the entry, list or workspace is not set yet.
      const model = getPlaceModel($injector.get('TavrinStore'), input);
      // this only tells others that the user is typing, so it may get lost
      const broadcast = (type: string) => void model?.broadcast({ type }).catch(noop);

      // Without a trailing call, typing is reported at the first input and then at most once a
      // second. Otherwise a last report could follow after the user has stopped.
      $element
        .on(
          'input',
          field,
          throttle(() => broadcast(broadcastTypes.TYPING_COMMENT), 1000, { trailing: false }),
        )
        .on('focusout', field, ({ currentTarget }) => {
          // Opening the emoji dialog can take the focus away, so the position is kept for
          // `onEmojiSelected`.
          caretPosition = utils.getCaretPositionInContentEditableElement(currentTarget as HTMLElement);
        })
        .on('paste', field, ({ originalEvent }) =>
          addLinksOfText((originalEvent as ClipboardEvent).clipboardData?.getData('text/plain') ?? ''),
        );
      if (isOnMobile) $element.on('touchstart', '.tavrin-chat-comment-input__record', recording.onRecordButtonTouched);

      // Pasted files are accepted only while this field has the focus, so that a paste elsewhere
      // on the page does not end up in the comment.
      onScopeEnd(
        $scope,
        recording.recordingSeconds$.onChange(() => broadcast(broadcastTypes.RECORDING_AUDIO)),
        // wait until the menu has returned the focus to its button
        input.replyTo$.stream((comment) => comment && setTimeout(focus)),
        files.onFilesPasted((pasted) => document.activeElement === commentInputElement$.getValue()?.[0] && selectFiles(pasted)),
      );

      function createComment(event?: Event) {
        // otherwise Enter would start the next comment with a line break
        event?.preventDefault();
        return input.create();
      }

      // Checks for a file first, then for an entry, and treats whatever remains as a link. The
      // result is recomputed when the attachments change, not when a list gets a new name.
      function describePending({ file, listEntry, data }: PendingEnrichment) {
        if (file) {
          const record = { mimetype: file.type, fileName: file.name };
          const picture = files.canBeShownAsImage(record) ? file : undefined;
          return { title: file.name, info: files.getFileBlobInfoString(file), icon: files.getIconForFile(record), picture };
        }
        if (listEntry) {
          // The list may not be in the cache. Then the entry is shown without a list name.
          const list = $injector.get('WorkspacesAndListsLiveCache').listsById$.getValue()[listEntry.listId];
          const title = $injector.get('TavrinBadgeDisplay').getPrimaryDisplayString({ listEntry, list });
          return { title, info: list?.name, icon: 'tvi tvi-mode-list' };
        }
        const { title, hostname } = toLinkCard(data ?? { url: '' });
        return { title, info: hostname, icon: 'tvi tvi-link' };
      }

      // Takes the running pick as a promise. A rejection is logged and becomes undefined, so
      // closing the picker adds nothing.
      async function addFromPhone(picking: PromiseLike<PickedFile>) {
        // on phones the file picker also rejects when the user closes it
        const picked = await picking.then(undefined, console.info);
        if (picked) selectFiles([await phoneFiles.readFileAsBlob(picked)]);
      }

      const isGuest = $injector.get('AuthenticationService').isGuest();
      // Both conditions must hold, and video capture is offered only on top of them.
      const useMobileAppFileHandlers = $injector.get('globals').isMobileApp && phoneFiles.canUploadFile();

      expose($scope, {
        commentText$: input.message$,
        commentReplyTo$: input.replyTo$,
        activeAudioRecorder$: input.audioRecorder$,
        attachments$: computed($scope, [input.enrichments$], (pending) =>
          pending.map((enrichment) => ({ enrichment, ...describePending(enrichment) })),
        ),
        list$: input.list$,
        workspace$: input.workspace$,
        chatMessageStorageKey: findDraftPlace(input),
        autofocus: autofocus !== false,
        commentInputElement$,
        mentionOptions: { getMobileOffsetBottomAnchor: () => $element.children() },
        isVisible$: computed(
          $scope,
          [isOnMobile ? $injector.get('TavrinMobileService').accessoryBarIsVisible$ : null],
          (hasAccessoryBar) => !isGuest && !hasAccessoryBar,
        ),
        showSendButton$: computed($scope, [input.message$, input.enrichments$], (text, pending) => text !== '' || pending.length > 0),
        createComment,
        onCreateCommentButtonClicked() {
          // Must happen within the click itself, before anything is awaited, as the keyboard would
          // be closed by then.
          if (/iP(hone|ad|od)/.test(navigator.userAgent)) keepKeyboardOpen(focus);
          return createComment();
        },

        userColors$: chat.userColors$,
        getUserString: chat.getUserStringForActivity,
        getCommentDisplayString: chat.getCommentDisplayString,
        clearReplyTarget: () => input.replyTo$.setValue(null),

        TavrinUiEmojiDialog: makeDialog('tavrin.dialogs', 'TavrinUiEmojiDialog'),
        onEmojiSelected(emoji: string) {
          const element = commentInputElement$.getValue();
          const position = caretPosition;
          if (!element) return;
          focus();
          // Undefined if the field has not lost the focus before. The emoji then goes to wherever
          // focusing puts the caret.
          if (position !== undefined) utils.setCaretPositionInContentEditableElement(element, position);
          utils.insertTextAtCaretPosition(emoji);
          // Runs the same handlers as typing, so an inserted emoji is reported to others as well.
          element.trigger('input');
        },

        selectFiles,
        removeCommentEnrichment,
        // The template must contain a file input, since the browser's file dialog is opened by
        // clicking it.
        openFileChooser: () => $element.find('input[type="file"]')[0].click(),
        async addDrawing() {
          const dialog = await makeDialog('tavrin.dialogs', 'TavrinUiDrawDialog')();
          const result = await ignoreCancel(dialog.open());
          // A cancelled dialog leaves no file to add, so the comment stays as it was.
          if (result?.file) selectFiles([result.file]);
        },
        async addEntryLink() {
          const dialog = await makeDialog('tavrin.dialogs', 'GlobalSearchDialog')({ resolveWithEntry: true });
          const entry = await ignoreCancel(dialog.open());
          // Results without a `uuid` are skipped, because an attachment refers to its entry by it.
          if (entry?.uuid) addEntryEnrichment(entry);
        },
        useMobileAppFileHandlers,
        canCaptureMobileVideos: useMobileAppFileHandlers && phoneFiles.canCaptureVideo(),
        openPhotoLibrary: () => addFromPhone(phoneFiles.openPhotoLibrary()),
        openCamera: () => addFromPhone(phoneFiles.openCamera()),
        openFilePicker: () => addFromPhone(phoneFiles.openFilePicker()),
        captureVideo: () => addFromPhone(phoneFiles.captureVideo()),

        canRecordAudio: SoundService.canRecordAudio(),
        recordingSeconds$: recording.recordingSeconds$,
        formatRecordingSeconds: SoundService.formatDuration,
        onRecordButtonClicked: recording.onRecordButtonClicked,
        stopRecording: recording.stopRecording,
        cancelRecording: recording.cancelRecording,
        async stopRecordingAndCreateComment() {
          // Waits for the recording to end, as creating the comment earlier could leave the audio
          // out. If stopping gives no result, nothing is sent.
          if (await recording.stopRecording()) await createComment();
        },
      });
    },
  ),
});
