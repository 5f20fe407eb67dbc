/*
 * Lets the user enter a title, a date and files for a new entry, and creates the entry on submit.
 * The factory starts the search for the initial list at once and hands the result to the
 * controller, which keeps list, title, date and files in observable values. The title is also
 * saved as a draft for each list, unless the caller supplies the text. The close handler decides
 * between keeping the draft, discarding it with an undo, and saving. On saving, the values are
 * built first, then the entry is created, and only then do the uploads start.
 */
import { uniqBy } from 'lodash-es';
import { ignoreCancel, isCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { DateEditParameters } from '../../controls/contracts';
import type { PickedFile } from '../../files/contracts';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { moment } from '../../shared/dateTime';
import type { List, ListEntry } from '../../shared/records';
import { describeError } from '../../shared/utils/errorOf';
import { newEntryPlace } from '../../shared/utils/texts/textPlace';
import type { EntryDate, EntryFile, GlobalAddEntryParameters } from '../contracts';
import { isDateSet, makeEntryCreation } from './entryCreation';

/** The title that was typed when the page ended. The next dialog for the list begins with it. */
const draftKeyOf = ({ id }: List) => newEntryPlace(id, 'new-entry-in-dialog');
const noDate: EntryDate = { hasTime: false, date: null, endDate: null, duration: null };

/**
 * The resolve object has to be the one that the dialog also gets: its initialList arrives here as
 * a loaded list, whose id is read immediately for the draft.
 */
const makeController = (options: GlobalAddEntryParameters, resolve: { initialList: Promise<List> }) =>
  inject(
    [
      '$dialog',
      '$injector',
      '$scope',
      '$translate',
      'SharedAppLogic',
      'TavrinMobileFileService',
      'TavrinStore',
      'TextDrafts',
      'tavrinIsOnMobile',
      local(resolve, 'initialList'),
    ],
    ($dialog, $injector, $scope, $translate, SharedAppLogic, deviceFiles, TavrinStore, TextDrafts, tavrinIsOnMobile, initialList) => {
      const { buildEntry, uploadAndAddFilesToEntry } = makeEntryCreation($injector, options);
      const showListSelection = options.showListSelection !== false;
      // Governs the file buttons and also whether files passed by the caller are accepted;
      // elsewhere the dialog starts with an empty array.
      const isFilesVisible = Boolean($injector.get('globals').isMobileApp) && deviceFiles.canUploadFile();

      const selectedList$ = ObservableValue(initialList);
      // Even an empty text from the caller counts as given, so no draft is looked up then.
      const draft = options.text$ === undefined ? TextDrafts.get(draftKeyOf(initialList))?.text : undefined;
      const entryText$ = ObservableValue<string>(options.text$ ?? draft ?? '');
      // Does nothing when the caller supplied the text. The list parameter exists for a change of
      // list, when the draft of the former list has to be cleared although another one is selected
      // already.
      const keepDraft = (text: string, list = selectedList$.getValue()) =>
        options.text$ === undefined && TextDrafts.set(draftKeyOf(list), { text });
      onScopeEnd(
        $scope,
        entryText$.onChange((text) => keepDraft(text)),
        selectedList$.onChange((list, former) => {
          // With an empty title there is nothing to move, and a draft that the new list already
          // has must not be overwritten.
          if (!entryText$.getValue()) return;
          keepDraft('', former);
          keepDraft(entryText$.getValue(), list);
        }),
      );
      const entryDate$ = ObservableValue<EntryDate>(options.date$ ?? noDate);
      const entryFiles$ = ObservableValue<EntryFile[]>((isFilesVisible && options.files$) || []);

      const isAddingFile$ = ObservableValue(false);
      async function addFile(pick: () => PromiseLike<PickedFile | undefined>) {
        // The flag is reset after a rejection too, since the handler below turns it into an
        // undefined file.
        isAddingFile$.setValue(true);
        // File pickers of the device also reject when the user closes them.
        const file = await pick().then(undefined, console.info);
        isAddingFile$.setValue(false);
        // The first file with a given uri stays, so picking the same file twice adds it once. A
        // new array is set instead of changing the current one.
        if (file)
          entryFiles$.setValue(uniqBy([...entryFiles$.getValue(), { uri: file.uri, fileName: file.name, mimetype: file.type }], 'uri'));
      }

      // Cancelled requests are not reported. The offline check runs only without a connection, and
      // its message then takes precedence over that of the error itself.
      async function reportFailure(error: unknown, { id: listId }: List) {
        if (isCancel(error)) return;
        const isUnavailable = !TavrinStore.isOnline() && !(await TavrinStore.isListAvailableOffline({ listId }));
        const message = isUnavailable
          ? $translate.instant('LISTS.ERRORS.NOT_AVAILABLE_OFFLINE')
          : (describeError(error) ?? $translate.instant('ADD_ENTRY_CONTROL.CREATION_FAILED'));
        $injector.get('ToastService').create({ type: 'error', message, showOkayButton: true, timeout: 5000 });
      }

      const { cancelButtonClicked, escKeyPress, clickOutside, stateChange } = $dialog.reasonsToClose;
      const mayClose = {
        [escKeyPress]: options.closeOnEscape,
        [clickOutside]: options.closeOnClickOutside,
        [stateChange]: options.closeOnStateChange,
      };

      // Clears the draft and offers to undo that if there was a title. Undo writes the draft back
      // first, since the dialog it opens reads its title from there when the caller gave none.
      // Date, files and list are passed on directly.
      function discard() {
        const [text, selectedList] = [entryText$.getValue(), selectedList$.getValue()];
        keepDraft('');
        if (!text) return;
        $injector.get('TextEditing').onUndo(() => {
          keepDraft(text);
          const entered = { text$: options.text$ && entryText$, date$: entryDate$, files$: entryFiles$ };
          void ignoreCancel(
            $injector
              .get('GlobalAddEntryDialog')({ ...options, ...entered, selectedList })
              .open(),
          );
        });
      }

      // Returning without calling one of the closing functions leaves the dialog open, as happens
      // with an empty title or a failed build.
      $dialog.setCloseHandler(async ({ isSubmit, reasonToClose = '', asksToDiscard, resolve: close, reject, rejectWithoutQuestion }) => {
        // Only an explicit false blocks closing. An option that was not passed, or a reason
        // without an entry in the map, lets it go on.
        if (mayClose[reasonToClose] === false) return;
        if (!isSubmit) {
          // without a keyboard, the title could not be restored after an accidental tap
          const isDiscarded = [escKeyPress, cancelButtonClicked, !tavrinIsOnMobile && clickOutside].includes(reasonToClose);
          // Here the draft stays stored, for instance when the page changes, so the next dialog
          // for the list can begin with it.
          if (!isDiscarded || asksToDiscard) return reject();
          discard();
          return rejectWithoutQuestion();
        }
        // Read once before the first await, so that creation, uploads and error messages all refer
        // to the same list.
        const [list, text] = [selectedList$.getValue(), entryText$.getValue()];
        if (!text) return;

        // reportFailure returns nothing, so a failure leaves the values undefined. The next line
        // then stops, and the user's input is still there.
        const values = await buildEntry({ list, text, date: entryDate$.getValue() }).catch((error) => reportFailure(error, list));
        if (!values) return;
        const entry = await TavrinStore.dispatch<ListEntry>(TavrinStore.entry({ listId: list.id, uuid: values.uuid }).create(values));
        // The uploads continue in the store's queue, and the entry's details show them.
        uploadAndAddFilesToEntry({ list, entry, files: entryFiles$.getValue() }).catch((error) => reportFailure(error, list));
        // Must come after the creation: if that fails, this line is not reached and the draft
        // survives.
        keepDraft('');
        close(entry);
      });

      const TavrinFileService = $injector.get('TavrinFileService');
      expose($scope, {
        selectedList$,
        entryText$,
        startsWithDraft: Boolean(draft),
        entryDate$,
        entryFiles$,
        showListSelection,
        isDateVisible: true,
        isFilesVisible,
        listName$: computed($scope, [selectedList$], SharedAppLogic.getListName),
        addEntryDisplayString$: computed(
          $scope,
          [selectedList$],
          (list) => options.title ?? $translate.instant('LIST_ENTRIES.ADD_ENTRY', SharedAppLogic.getEntryInterpolateParamsForList(list)),
        ),
        MobileAppHandler: {
          isAddingFile$,
          isFilePickerVisible: isFilesVisible,
          isCameraVisible: isFilesVisible,
          isPhotoLibraryVisible: isFilesVisible && $injector.get('TavrinMobileService').isIOS(),
          openFilePicker: () => addFile(() => deviceFiles.openFilePicker()),
          openCamera: () => addFile(() => deviceFiles.openCamera()),
          openPhotoLibrary: () => addFile(() => deviceFiles.openPhotoLibrary()),
        },

        // Ignores null and the list that is already selected, so the draft is moved only on a real
        // change.
        setSelectedList(list: List | null) {
          if (list && list.id !== selectedList$.getValue().id) selectedList$.setValue(list);
        },
        SelectListDialog: () =>
          showListSelection
            ? $injector.get('appConfig').getInContext('SelectListDialog')?.({
                selectedList: selectedList$.getValue(),
                recentLists: options.recentLists,
                getWorkspacesWithLists: options.getWorkspacesWithLists,
              })
            : null,
        formatEntryDate: (value: EntryDate) =>
          isDateSet(value)
            ? $injector.get('DateControlService').getDisplayString({ ...value, startDate: value.date })
            : $translate.instant('NO_SELECTION'),
        // The caller's parameters come last and can override any of the values set here, including
        // the hidden reminder.
        DateEditDialog(parameters?: Partial<DateEditParameters>) {
          const { date, endDate, hasTime, duration } = entryDate$.getValue();
          return $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'DateEditDialog')({
            title: $translate.instant('ELEMENTCATEGORIES.DATE'),
            date: date ? moment(date) : null,
            endDate: endDate ? moment(endDate) : null,
            hasTime,
            duration,
            showReminder: false,
            ...parameters,
          });
        },
        // Copies just the four known properties, so anything else in the date dialog's result is
        // dropped, and hasTime becomes a real boolean.
        setEntryDate: ({ date, hasTime, endDate, duration }: EntryDate) =>
          entryDate$.setValue({ date, hasTime: Boolean(hasTime), endDate, duration }),
        getIconClassesForFile: (file: EntryFile) => TavrinFileService.getIconForFile(file),
        canBeShownAsImage: (file: EntryFile) => TavrinFileService.canBeShownAsImage(file),
        removeFile: ({ uri }: EntryFile) => entryFiles$.setValue(entryFiles$.getValue().filter((file) => file.uri !== uri)),
      });
    },
  );

/** Creates an entry from a title, a date and, in the phone app, files. The user or the caller chooses the list. */
lazyModule('tavrin.dialogs').factory(
  'GlobalAddEntryDialog',
  inject(['$injector', 'TavrinUiDialogService', 'appConfig'], ($injector, TavrinUiDialogService, appConfig) => (options = {}) => {
    // This only warns. The dialog still opens with a list found among the recent and other ones,
    // which the user then cannot change.
    if (options.showListSelection === false && !options.selectedList)
      console.warn('The list selection is hidden and no selected list was passed');
    // Loading begins when the dialog is made, not when it is opened.
    const resolve = { initialList: makeEntryCreation($injector, options).loadInitialList() };
    return TavrinUiDialogService.createDialog<ListEntry>({
      templateUrl: appConfig.get('GlobalAddEntryDialog.templateUrl') ?? '/lazy-modules/tavrin.dialogs/tavrin-global-add-entry-dialog',
      // For screen readers. The visible header uses the list's own name for an entry.
      title: options.title ?? $injector.get('$translate').instant('LIST_ENTRIES.ADD'),
      isForm: true,
      submitOnEnter: true,
      dialogClassNames: ['tavrin-global-add-entry-dialog', 'tavrin-ui-dialog--small'],
      resolve,
      controller: makeController(options, resolve),
    });
  }),
);
