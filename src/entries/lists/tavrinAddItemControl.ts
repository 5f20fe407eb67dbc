import { isEmpty, uniqueId } from 'lodash-es';
import { isSwitchedOn } from '../../binding/attributes';
import type { ObservableValue as Observable } from '../../binding/contracts';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { angular } from '../../framework/angular';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { filterTermModi } from '../../shared/constants/filters';
import { textEllipsis } from '../../shared/constants/texts';
import { moment } from '../../shared/dateTime';
import type { FilterTree, List, ListElement, ListEntry, Uuid, WorkspaceWithLists } from '../../shared/records';
import { getAllFilterTerms } from '../../shared/utils/filterTrees';
import { validateParameters } from '../../shared/utils/validateParameters';
import { splitPastedText } from '../details/newChecklistItemInput';

interface PendingCreation {
  listId: number;
  uuid: Uuid;
  filter: FilterTree | null;
}

const saveParameters = {
  listEntryPrototype: { type: 'object', default: {} },
  indexInBuffer: { type: 'number', default: 0 },
} as const;

module('tavrin.viewModi')
  .constant('TavrinAddItemControlInterface', {
    classes: {
      editMode: 'tavrin-add-item-control-edit-mode',
      listEntryCreationInProgress: 'tavrin-add-item-control-listentry-creation-in-progress',
    },
    events: { namespace: 'tavrin-add-item-control' },
    data: { api: 'tavrin-add-item-control-api' },
  })

  /** The line at the head of lists in which new entries are typed, pasted or dropped. */
  .component('tavrinAddItemControl', {
    templateUrl: '/templates/viewModi/tavrin-add-item-control',
    controllerAs: 'addItemControlController',
    controller: inject(
      [
        '$attrs',
        '$element',
        '$injector',
        '$q',
        '$rootScope',
        '$scope',
        '$translate',
        'AuthenticationService',
        'EventKeyCodes',
        'MultilineTextService',
        'ObservableValue',
        'SharedAppLogic',
        'TavrinAddItemControlInterface',
        'TavrinConfirmService',
        'TavrinFileService',
        'TavrinGlobalEventService',
        'TavrinMobileService',
        'TavrinStore',
        'ToastService',
        'WorkspacesAndListsLiveCache',
        'appConfig',
        'tavgularBindings',
        'tavrinIsOnMobile',
        'utils',
      ],
      function (
        this: Record<string, any>,
        $attrs,
        $element,
        $injector,
        $q,
        $rootScope,
        $scope,
        $translate,
        AuthenticationService,
        EventKeyCodes,
        MultilineTextService,
        ObservableValue,
        SharedAppLogic,
        { events: { namespace }, data, classes },
        TavrinConfirmService,
        TavrinFileService,
        TavrinGlobalEventService,
        TavrinMobileService,
        TavrinStore,
        ToastService,
        WorkspacesAndListsLiveCache,
        appConfig,
        tavgularBindings,
        tavrinIsOnMobile,
        utils,
      ) {
        const host = $scope.$parent;
        const bound = tavgularBindings(host, $attrs, {
          list: '*',
          showListSelection: '!*',
          storageKey: '*',
          parentEntry: '*',
          parentElement: '*',
          createListEntryPrototype: '&',
          onListEntriesCreated: '&',
          onListSelected: '&',
          getRecentLists: '&',
          onFocus: '&',
          onBlur: '&',
          selectListDialog: '?*',
          workspaces$: '?<',
          text$: '?=tavModel',
        });
        const { list, parentElement } = bound;
        let parentEntry: ListEntry | undefined = bound.parentEntry;
        if (parentEntry && !parentElement) {
          console.error('parentElement is required if parentEntry is passed');
          parentEntry = undefined;
        }
        const selectedList$: Observable<List> = ObservableValue(ObservableValue.isObservable(list) ? list.getValue() : list);
        const text$: Observable<string> = bound.text$ ?? ObservableValue('');
        const spinnerIsVisible$ = ObservableValue(false);
        const active$ = ObservableValue(false);
        const hasFocus$ = ObservableValue(false);
        const isListSelectionDropdownOpen$ = ObservableValue(false);
        const showSpinnerDuringCreation = isSwitchedOn($attrs.showSpinner);
        const identifier = `${namespace}-${uniqueId()}`;
        let focusedAt = 0;

        const findInput = () => $element.find('.tavrin-ui-dynamic-input');
        const focus = () => void findInput().trigger('focus');

        const workspacesWithLists$ = computed(
          $scope,
          [bound.workspaces$ ?? WorkspacesAndListsLiveCache.workspaces$],
          (workspaces: WorkspaceWithLists[]) => (workspaces ?? []).filter(({ lists }) => lists?.length > 0),
        );
        const offeredLists = () => workspacesWithLists$.getValue().flatMap(({ lists }) => lists);

        function setSelectedList(selected?: List | null) {
          if (!selected) return;
          selectedList$.setValue(selected);
          bound.onListSelected({ args: { list: selected } });
        }
        const chooseOfferedList = () => {
          const lists = offeredLists();
          if (!lists.some(({ id }) => id === selectedList$.getValue()?.id)) setSelectedList(lists[0]);
        };
        // a list that is not there, for instance a public one, stays as long as nothing else is offered
        onScopeEnd($scope, workspacesWithLists$.stream(chooseOfferedList));

        if (!selectedList$.getValue()) {
          console.error('tavrinAddItemControl: Please pass a valid list via the "list" attribute.');
          console.error('got', selectedList$.getValue());
          return;
        }

        /* ------------------------------------------------------------------ saving */

        let pending: PendingCreation[] = [];
        let creations = 0;
        const countCreations = (difference: number) => {
          creations = Math.max(0, creations + difference);
          if (showSpinnerDuringCreation) spinnerIsVisible$.setValue(creations > 0);
        };

        async function readFilter(selected: List): Promise<FilterTree | null> {
          const filter = await $q.when(host.$eval($attrs.filter, { list: selected }));
          return filter?.buildFilterCriteria ? filter.buildFilterCriteria() : (filter ?? null);
        }

        function createEntry(entry: Partial<ListEntry> & { listId: number; uuid: Uuid }): PromiseLike<ListEntry> {
          const { listId, uuid } = entry;
          if (!parentEntry) return TavrinStore.dispatch(TavrinStore.entry({ listId, uuid }).create(entry));
          const parent = TavrinStore.entry({ listId: parentEntry.listId, uuid: parentEntry.uuid });
          return TavrinStore.dispatch(parent.createSubentry({ subentry: entry, listElementUuid: parentElement.uuid })).then(
            ({ subentry }) => subentry,
          );
        }

        /** The texts that came back, with which the line begins. */
        let returned = '';
        /** What was typed must not be lost. What is being typed goes on behind it. */
        function giveBack(text: string) {
          const present = text$.getValue();
          const isThere = returned !== '' && `${present}\n`.startsWith(`${returned}\n`);
          const typed = isThere ? present.slice(returned.length + 1) : present;
          returned = isThere ? `${returned}\n${text}` : text;
          text$.setValue(typed ? `${returned}\n${typed}` : returned);
          if (hasFocus$.getValue()) utils.placeCaretAtEndOfContentEditableElement(findInput());
        }

        /** Takes the text and the list at once: what the user does meanwhile belongs to the next entry. */
        function save(parameters: { listEntryPrototype?: object; indexInBuffer?: number } = {}): Promise<ListEntry> | undefined {
          const { listEntryPrototype, indexInBuffer } = validateParameters(parameters, saveParameters);
          const text = text$.getValue();
          if (!text && isEmpty(listEntryPrototype)) return undefined;
          text$.setValue('');
          return saveText(text, selectedList$.getValue(), { listEntryPrototype, indexInBuffer });
        }

        async function saveText(
          text: string,
          selected: List,
          {
            listEntryPrototype = {},
            indexInBuffer = 0,
            typed = text,
          }: { listEntryPrototype?: object; indexInBuffer?: number; typed?: string } = {},
        ): Promise<ListEntry> {
          let isCounted = false;
          try {
            const [values, filter] = await $q.all([
              $q.when(bound.createListEntryPrototype({ args: { list: selected, text, indexInBuffer } })),
              readFilter(selected),
            ]);
            const now = new Date().toISOString();
            const identity = { created_at: now, updated_at: now, uuid: utils.createUUID(), listId: selected.id };
            let entry = { ...values, displayString: text, ...listEntryPrototype, ...identity };
            pending.push({ listId: selected.id, uuid: identity.uuid, filter });
            if (filter && !utils.isFilterEmpty(filter)) {
              const userId = AuthenticationService.currentUser?.id;
              entry = await TavrinStore.entries({ listId: selected.id }).tryToMatchFilter({ listEntry: entry, filter, userId });
            }
            countCreations(1);
            isCounted = true;
            const created = await createEntry(entry);
            bound.onListEntriesCreated({ args: { listEntries: [created] } });
            return created;
          } catch (error) {
            console.error('Entry could not be created', error);
            giveBack(text);
            throw error;
          } finally {
            if (isCounted) countCreations(-1);
          }
        }

        const tellFailure = () =>
          ToastService.create({
            type: 'error',
            showOkayButton: true,
            uniqueKey: `${namespace}--failed`,
            message: $translate.instant('ADD_ENTRY_CONTROL.CREATION_FAILED'),
          });
        const saveTyped = () => void save()?.catch(tellFailure);

        /* ------------------------------- tags that the filter asks for, once the service knows the entry */

        function findTagIds(filter: FilterTree): number[] {
          return getAllFilterTerms(filter)
            .filter(({ type }) => type === 'userTags')
            .flatMap(({ modus, negated, tagIds }) => {
              if (modus === filterTermModi.EMPTY)
                return negated ? ($injector.get('TavrinUserTagsService').getSingleModeTag()?.id ?? []) : [];
              const asksForTags = modus === filterTermModi.CONTAINS || modus === filterTermModi.EQUALS;
              return asksForTags && !negated ? ((tagIds as number[]) ?? []) : [];
            });
        }
        function assignTags(entries: readonly ListEntry[]) {
          pending = pending.filter(({ listId, uuid, filter }) => {
            const id = entries.find((entry) => entry.listId === listId && entry.uuid === uuid)?.id;
            if (!id) return true;
            for (const tagId of filter ? findTagIds(filter) : []) {
              TavrinStore.dispatch(TavrinStore.userTagAssignments().assign({ listId, listEntryId: id, tagId }));
            }
            return false;
          });
        }
        for (const name of ['tavrin-collection-listentries-added', 'tavrin-collection-listentries-changed'] as const) {
          onScopeEnd(
            $scope,
            $rootScope.$on(name, (_event, entries: ListEntry[]) => pending.length > 0 && assignTags(entries)),
          );
        }

        /* ----------------------------------------------------------- pasted lines */

        /** Which of several entries is made first, so that they stand in the order in which they were given. */
        function getOrderOfCreation(given: readonly unknown[]): number[] {
          const indices = given.map((_one, index) => index);
          // each new entry goes before the one before it, unless the user wants them at the end
          return AuthenticationService.getUserSettings().defaultSortOrderForNewEntries === 'highest' ? indices : indices.reverse();
        }

        async function createEntries(pieces: readonly string[]) {
          const selected = selectedList$.getValue();
          const indices = getOrderOfCreation(pieces);
          const saves = indices.map((index) => saveText(pieces[index], selected, { indexInBuffer: index }));
          text$.setValue('');
          const results = await Promise.allSettled(saves);
          const failed = indices.filter((_index, place) => results[place].status === 'rejected').sort((one, other) => one - other);
          if (failed.length === 0) return;
          text$.setValue(failed.map((index) => pieces[index]).join('\n'));
          ToastService.create({
            type: 'error',
            showOkayButton: true,
            message: $translate.instant('ADD_ENTRY_CONTROL.PASTE_LINES_CONFIRMATION.CREATION_ERROR'),
          });
        }

        const describeAmount = (amount: number) =>
          $translate.instant('ADD_ENTRY_CONTROL.CREATE_ENTRIES', {
            amount,
            entryName: utils.getListEntryNameForList({ list: selectedList$.getValue(), amount }),
          });

        async function onPaste(event: JQuery.TriggeredEvent) {
          const { clipboardData } = event.originalEvent as ClipboardEvent;
          const pasted = clipboardData?.getData('text/plain').replaceAll('\r\n', '\n');
          if (!pasted || clipboardData!.files.length > 0 || text$.getValue().trim() !== pasted.trim()) return;
          const pieces = splitPastedText(pasted, MultilineTextService);
          if (pieces.length < 2) return;

          const ask = (id: string) => $translate.instant(`ADD_ENTRY_CONTROL.PASTE_LINES_CONFIRMATION.${id}`, { lineCount: pieces.length });
          const isToBeSplit = await TavrinConfirmService.confirmAsBoolean({
            title: ask('TITLE'),
            text: ask('QUESTION'),
            okButtonText: describeAmount(pieces.length),
            okButtonClass: 'tavrin-button-primary',
            cancelButtonText: ask('CONTINUE_EDITING'),
          });
          if (isToBeSplit) void createEntries(pieces);
          focus();
        }
        $element.on('paste', onPaste);

        /* ------------------------------------------------------------------ files */

        async function getFilesElement(selected: List): Promise<ListElement> {
          const elementcategories = Object.values(TavrinStore.getEcMap());
          return $injector.get('ListElementGenerator').getOrCreateFileElementForList({ list: selected, elementcategories });
        }
        const upload = (entry: ListEntry, { uuid: elementUUID }: ListElement, files: readonly File[]) =>
          $injector.get('TavrinFileUploadService').uploadFilesForEntry({ listId: entry.listId, elementUUID, entryUUID: entry.uuid, files });

        async function createEntriesForFiles(files: readonly File[]): Promise<ListEntry[]> {
          if (files.length === 0) return [];
          const selected = selectedList$.getValue();
          const typed = text$.getValue();
          const { dateFormat, timeFormat } = AuthenticationService.getUserSettings();
          const defaultText = $translate.instant('ADD_ENTRY_CONTROL.FILE_DROP_CONFIRMATION.DEFAULT_TEXT', {
            day: moment().format(dateFormat),
            time: moment().format(timeFormat),
          });
          const isOneEach =
            files.length === 1 ||
            (await TavrinConfirmService.confirmAsBoolean({
              title: $translate.instant('ADD_ENTRY_CONTROL.FILE_DROP_CONFIRMATION.TITLE', { fileCount: files.length }),
              text: $translate.instant('ADD_ENTRY_CONTROL.FILE_DROP_CONFIRMATION.QUESTION'),
              okButtonText: describeAmount(files.length),
              okButtonClass: 'tavrin-button-primary',
              cancelButtonText: describeAmount(1),
            }));

          text$.setValue('');
          try {
            if (!isOneEach) {
              const entry = await saveText(typed || defaultText, selected, { typed });
              await upload(entry, await getFilesElement(selected), files);
              return [entry];
            }
            const element = await getFilesElement(selected).catch((error) => {
              if (!text$.getValue()) text$.setValue(typed);
              throw error;
            });
            return await Promise.all(
              getOrderOfCreation(files).map(async (indexInBuffer) => {
                const file = files[indexInBuffer];
                const entry = await saveText(typed || file.name || defaultText, selected, { indexInBuffer, typed });
                upload(entry, element, [file]).catch(tellFailure);
                return entry;
              }),
            );
          } catch (error) {
            console.error('Entry could not be created', error);
            tellFailure();
            throw error;
          }
        }
        onScopeEnd(
          $scope,
          TavrinFileService.onFilesPasted((files) => {
            if (TavrinGlobalEventService.hasKeyListenerAccess(identifier)) createEntriesForFiles(files).catch(() => {});
          }),
        );

        /* --------------------------------------------------------- focus and keys */

        const { UpArrow, DownArrow, LeftArrow, RightArrow, PageUp, PageDown, Home, End } = EventKeyCodes;
        const keysOfLists = new Set<number>([UpArrow, DownArrow, LeftArrow, RightArrow, PageUp, PageDown, Home, End]);

        Object.assign(this, {
          selectedList$,
          text$,
          spinnerIsVisible$,
          active$,
          hasFocus$,
          isListSelectionDropdownOpen$,
          workspacesWithLists$,
          addEntryPlaceholder$: computed($scope, [selectedList$], (selected) => {
            const id = parentEntry ? 'LIST_ENTRIES.ADD_SUBENTRY' : 'LIST_ENTRIES.ADD_ENTRY';
            return `${$translate.instant(id, SharedAppLogic.getEntryInterpolateParamsForList(selected) as any)}${textEllipsis}`;
          }),
          showListSelection: Boolean(bound.showListSelection),
          showSpinnerDuringCreation,
          storageKey: bound.storageKey,
          autofocus: $attrs.autofocus !== 'false',
          autofocusOnMobile: isSwitchedOn($attrs.autofocusOnMobile),
          timeoutBeforeFocusOnMobile: Number($attrs.timeoutBeforeFocusOnMobile) || 0,
          parentEntry,
          parentElement,
          classes,

          save,
          saveTyped,
          focus,
          setSelectedList,
          handleResultOfSelectListDialog(selected: List) {
            setSelectedList(selected);
            focus();
          },
          getRecentLists() {
            const ids = new Set(offeredLists().map(({ id }) => id));
            return (bound.getRecentLists() ?? []).filter(({ id }: List) => ids.has(id));
          },
          getSelectListDialog() {
            const openDialog = bound.selectListDialog ?? appConfig.getInContext('SelectListDialog');
            return openDialog?.({
              selectedList: selectedList$.getValue(),
              recentLists: this.getRecentLists(),
              getWorkspacesWithLists: () => workspacesWithLists$.getValue(),
            });
          },
          getClassNames: ({ showListSelection, active }: { showListSelection: boolean; active: boolean }) => ({
            'tavrin-add-item-control--has-list-selection': showListSelection,
            'tavrin-add-item-control--active': active,
            'tavrin-add-item-control--tasks': appConfig.get('allEntriesAreTasks'),
          }),

          onFocus() {
            hasFocus$.setValue(true);
            // an empty line leaves the keys that move the selection to the list
            TavrinGlobalEventService.requestExclusiveKeyListenerAccess(
              identifier,
              (event) => text$.getValue() !== '' || !keysOfLists.has(event?.keyCode),
            );
            bound.onFocus();
          },
          onBlur() {
            hasFocus$.setValue(false);
            TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(identifier);
            bound.onBlur({ args: { text: text$.getValue() } });
          },
          onEsc() {
            findInput().trigger('blur');
            active$.setValue(false);
          },
          onClickOutside(event: Event) {
            const isInDialog = (event.target as Element).closest?.('.tavrin-ui-dialog-window');
            if (isInDialog || isListSelectionDropdownOpen$.getValue()) return;
            // this very click has put the focus here, as an "Add" button beside the line does
            if (focusedAt > event.timeStamp) return;
            // a click on what can be neither selected nor focused, such as an entry just made, leaves the focus here
            findInput().filter(':focus').trigger('blur');
            if (text$.getValue()) return;
            setTimeout(() => $scope.$evalAsync(() => hasFocus$.getValue() || active$.setValue(false)), tavrinIsOnMobile ? 100 : 0);
          },
        });
        expose($scope, {
          // it has the button then
          accessoryBarIsVisible$: TavrinMobileService.accessoryBarIsVisible$,
          createEntriesForFiles,
          /** The user has been told of failures. */
          dropFiles: (files: readonly File[]) => void createEntriesForFiles(files).catch(() => {}),
        });

        $element.on('focusin', () => {
          focusedAt = performance.now();
          $scope.$evalAsync(() => active$.setValue(true));
        });
        $element.data(data.api, { setSelectedList });
        // a control that goes with the focus in it
        onScopeEnd($scope, () => TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(identifier));
        onScopeEnd($scope, () => angular.element($element).removeData(data.api));
      },
    ),
  });
