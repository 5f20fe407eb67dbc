import { expose } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FileRecord, List, ListEntry } from '../../shared/records';
import { unescapeHtml } from '../../shared/utils/html';
import type { InlineLink } from '../contracts';

/** Selects a list, an entry or a file of the open entry. Resolves to the link that the text editor inserts. */
lazyModule('tavrin.dialogs').factory(
  'RichTextAddTavrinInlineDialog',
  inject(
    [
      '$injector',
      '$translate',
      'TavrinStore',
      'TavrinUiDialogService',
      'TavrinUrlService',
      'WorkspacesAndListsLiveCache',
      'tavrinLazyLoad',
    ],
    ($injector, $translate, TavrinStore, TavrinUiDialogService, TavrinUrlService, { getList }, { makeDialog }) =>
      ({ initialText = '', list: givenList, listEntry: givenEntry } = {}) => {
        /** Uses the list and entry of the route by default. Without an entry, no files are offered. */
        async function findPlace(): Promise<{ list?: List; listEntry?: ListEntry }> {
          const { listShortId, entryAllId } = TavrinUrlService.state$.getValue().params;
          const list = givenList ?? (listShortId ? await getList({ shortId: listShortId }).catch(() => undefined) : undefined);
          if (givenEntry || !list || !entryAllId) return { list, listEntry: givenEntry };
          const loading = TavrinStore.entries({ listId: list.id }).loadEntryUsingAllId({ listEntryAllId: entryAllId });
          return { list, listEntry: await loading.catch(() => undefined) };
        }
        const resolve = { place: findPlace };

        return TavrinUiDialogService.createDialog<InlineLink>({
          title: $translate.instant('RICH_TEXT_EDITOR.ADD_TAVRIN.HEADING'),
          mode: $injector.get('tavrinIsOnMobilePhone') ? 'modal' : 'dropdown',
          templateUrl: '/lazy-modules/tavrin.dialogs/rich-text-add-tavrin-dialog',
          isForm: false,
          resolve,
          controller: inject(['$dialog', '$scope', local(resolve, 'place')], ($dialog, $scope, { list, listEntry }) => {
            let selection: InlineLink | undefined;
            function select(linkUrl: string, name: string | null | undefined, isImage = false) {
              selection = { linkUrl, linkName: initialText || name || '', isImage };
              $dialog.submit();
            }
            $dialog.setCloseHandler(({ isSubmit, resolve: close, reject }) => (isSubmit && selection ? close(selection) : reject()));

            const withoutView = { absolute: true, includeView: false };
            expose($scope, {
              SelectListDialog: () => $injector.get('appConfig').getInContext('SelectListDialog')?.({}),
              GlobalSearchDialog: () => makeDialog('tavrin.dialogs', 'GlobalSearchDialog')({ resolveWithEntry: true }),
              RichTextChooseFileDialog:
                list && listEntry && (() => makeDialog('tavrin.dialogs', 'RichTextChooseFileDialog')({ list, listEntry })),

              selectList: ({ shortId: listShortId, name }: List) =>
                select(TavrinUrlService.getListHref({ listShortId, listName: name, ...withoutView }), name),
              async selectEntry({ listId, shortId, uuid, displayString }: ListEntry) {
                const listShortId = (listId === list?.id ? list : await getList({ id: listId }))?.shortId;
                select(
                  TavrinUrlService.getEntryHref({ listShortId, entryAllId: shortId || uuid, entryName: displayString, ...withoutView }),
                  unescapeHtml(displayString),
                );
              },
              selectFile(file: FileRecord) {
                const isImage = $injector.get('TavrinFileService').canBeShownAsImage(file);
                // the server shows pictures to everybody who sees the text if it names them by the short id
                const fileId = isImage ? file.shortId : file.id;
                select(TavrinUrlService.fileUrl({ fileId, listId: file.listId }), file.fileName, isImage);
              },
            });
          }),
        });
      },
  ),
);
