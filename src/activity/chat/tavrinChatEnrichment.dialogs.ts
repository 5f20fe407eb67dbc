/*
 * Turns one attachment into a block, which is a kind with the values that the template needs for
 * it. Each changed attachment passes through `render`, which can show a first block at once and a
 * fuller one after loading. `shown` holds the attachment that currently counts and ties these late
 * results to it. The preview opened from here spans the files of the whole chat and can pass
 * drawings back to the comment input.
 */
import { v4 as createUuid } from 'uuid';
import '/templates/shared/chat/attachments.css';
import { isEqual, omit, sortBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import type { PreviewParameters } from '../../files/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { enrichmentTypes } from '../../shared/constants/activities';
import type { Activity, Enrichment, FileRecord } from '../../shared/records';
import type { ChatInput } from '../contracts';
import { toLinkCard } from './linkCard';

const { FILE, LINK, LIST_ENTRY } = enrichmentTypes;

/** A file attachment contains the local file until it has been uploaded. */
type ShownEnrichment = Enrichment & { fileBlob?: File };

/** The data for the template: the type of block, and its values. */
type Block = { kind?: string } & Record<string, unknown>;

interface Bindings {
  enrichment$: ReadOnlyObservableValue<ShownEnrichment>;
  activity$: ReadOnlyObservableValue<Activity>;
  activities$?: ReadOnlyObservableValue<readonly Activity[]>;
  chatInputLogic?: ChatInput;
}

/**
 * Returns files from the oldest activity to the newest. Links, entries and files without an id are
 * left out. `sortBy` makes a new array, so the one held by the observable keeps its order.
 */
const getStoredFiles = (activities: readonly Activity[]) =>
  sortBy(activities, ({ created_at }) => Date.parse(created_at)).flatMap(({ enrichments }) =>
    (enrichments ?? []).flatMap(({ type, file }) => (type === FILE && file?.id ? [file] : [])),
  );

/** An attachment of a comment. */
lazyModule('tavrin.dialogs').component('tavrinChatEnrichment', {
  templateUrl: '/templates/shared/chat/tavrin-chat-enrichment',
  controller: inject(
    ['$attrs', '$element', '$scope', 'tavgularComponentBindings', 'TavrinActivityService', 'TavrinFileService', 'TavrinStore'],
    ($attrs, $element, $scope, tavgularComponentBindings, { getActivityUser }, files, TavrinStore) => {
      const { enrichment$, activity$, activities$, chatInputLogic } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        enrichment$: '$',
        activity$: '$',
        activities$: '?$',
        chatInputLogic: '?*',
      });
      const block$ = ObservableValue<Block>({});
      let shown: ShownEnrichment | undefined;

      // Does not reject: a failed request and an empty result both end as the kind 'missing'. List
      // and entry are loaded at the same time, and both are needed.
      async function loadEntry({ listId = 0, listEntryUUID: uuid = '' }: Enrichment): Promise<Block> {
        try {
          const [list, entry] = await Promise.all([TavrinStore.list({ id: listId }).load(), TavrinStore.entry({ listId, uuid }).load()]);
          return { kind: list && entry ? 'entry' : 'missing', list, entry };
        } catch (error) {
          console.info('A linked entry could not be loaded.', error);
          return { kind: 'missing' };
        }
      }

      // The order of the checks decides the kind. A GIF is tested before images in general, so it
      // gets its own kind even if it also counts as an image.
      function toFileBlock({ fileId, fileBlob: blob, file }: ShownEnrichment): Block {
        const user = getActivityUser(activity$.getValue());
        // Without a `fileId` the file is still local, and the type of its blob decides. Anything
        // other than a picture or audio is shown as uploading.
        if (!fileId) {
          if (files.mimetypeIs.image(blob?.type)) return { kind: 'localPicture', blob };
          return files.mimetypeIs.audio(blob?.type) ? { kind: 'voice', user, blob } : { kind: 'uploading' };
        }
        if (!file) return { kind: 'missing' };
        if (files.isGifFile(file)) return { kind: 'gif', file };
        // A picture without a thumbnail is not shown as one. Unless a later check fits, it ends as
        // a plain file with an icon, and so does a video without a thumbnail.
        if (files.canBeShownAsImage(file) && files.hasThumbnail(file)) return { kind: 'picture', file };
        // Has no `blob` yet. `render` shows this block first and adds the sound after the
        // download.
        if (files.canBePlayedAsAudio(file)) return { kind: 'voice', user };
        if (files.isVideoFile(file) && files.hasThumbnail(file)) return { kind: 'video', file };
        return { kind: 'file', file, icon: files.getIconForFile(file) };
      }

      async function render(enrichment: ShownEnrichment) {
        // If attachment A is still loading when B arrives, `shown` is already B, and the late
        // block of A is not set.
        const show = (block: Block) => shown === enrichment && block$.setValue(block);
        const { type, data, file } = enrichment;
        if (type === LIST_ENTRY) {
          // Empties the block, so that the former attachment does not stay visible while the entry
          // loads.
          show({});
          show(await loadEntry(enrichment));
        } else if (type === LINK) {
          show(data?.url ? { kind: 'link', ...toLinkCard(data) } : {});
        } else if (type === FILE) {
          const block = toFileBlock(enrichment);
          show(block);
          // Only a stored voice message is downloaded here, as a local one brings its blob along.
          // If the download fails, the block without sound remains and the caller logs the error.
          if (block.kind === 'voice' && file) show({ ...block, blob: await files.downloadFileAsBlob(file, { format: 'mp3' }) });
        } else {
          console.warn('Enrichment type not supported', enrichment);
          show({});
        }
      }

      onScopeEnd(
        $scope,
        enrichment$.stream((enrichment) => {
          // every message from the worker contains a new copy of the local file
          if (!enrichment || isEqual(omit(enrichment, 'fileBlob'), omit(shown, 'fileBlob'))) return;
          // Must be set before `render`, whose first `show` can run synchronously and compares
          // with it. An attachment that differs only in its local file has returned above, so a
          // download in progress remains valid.
          shown = enrichment;
          render(enrichment).catch((error) => console.info('A voice message could not be downloaded.', error));
        }),
      );

      // GIFs play in place here, wherever the user clicks
      $element[0].addEventListener(
        'click',
        (event) => {
          if (block$.getValue().kind !== 'gif' || !(event.target as Element).closest('.tavrin-file-thumbnail__open')) return;
          // The listener runs in the capture phase, before handlers further down, so this keeps
          // the click from reaching the element that was hit.
          event.stopPropagation();
          $element.find('button.tavrin-file-thumbnail__label').trigger('click');
        },
        { capture: true },
      );

      /** Drawings are added to the comment input, and sent with the next comment. */
      const getHandleAnnotations = (): PreviewParameters['handleAnnotations'] =>
        chatInputLogic?.isShown$.getValue()
          ? ({ file, filePreviewDialog }) => {
              const { enrichments$ } = chatInputLogic;
              enrichments$.setValue([...enrichments$.getValue(), { uuid: createUuid(), type: FILE, file }]);
              filePreviewDialog.cancel();
            }
          : undefined;

      expose($scope, {
        block$,
        // The file is read from the block at the time of the click, so this is meant for kinds
        // that carry a `file`.
        openPreview() {
          const ofChat = getStoredFiles(activities$?.getValue() ?? []);
          // Without `activities$`, or if none of its messages has a stored file, the gallery
          // consists of the files of this comment.
          const gallery = ofChat.length > 0 ? ofChat : getStoredFiles([activity$.getValue()]);
          return ignoreCancel(
            files.openPreview({ file: block$.getValue().file as FileRecord, files: gallery, handleAnnotations: getHandleAnnotations() }),
          );
        },
      });
    },
  ),
});
