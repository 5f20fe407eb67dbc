import { isEmpty, uniqueId } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { makeFailureToast } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { isSwitchedOn } from '../../binding/utils/attributes';
import { type Injectables, inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import { textEllipsis } from '../../shared/constants/texts';
import type { List, ListElement, ListEntry, WorkspaceWithLists } from '../../shared/records';
import type { TextKey } from '../../shared/utils/texts/textPlace';
import { validateParameters } from '../../shared/utils/validateParameters';
import { followAdding } from '../afterAdding';
import { makeEntryCreation } from './entryCreation';
import { makeSeveralEntries } from './severalEntries';

interface Bindings {
  list: List | Observable<List>;
  showListSelection: boolean;
  storageKey: TextKey;
  parentEntry: ListEntry;
  parentElement: ListElement;
  createListEntryPrototype(locals: { args: { list: List; text: string; indexInBuffer: number } }): object | PromiseLike<object>;
  onListEntriesCreated(locals: { args: { listEntries: ListEntry[] } }): void;
  onListSelected(locals: { args: { list: List } }): void;
  getRecentLists(): readonly List[] | undefined;
  onFocus(): void;
  onBlur(locals: { args: { text: string } }): void;
  selectListDialog?: Injectables['SelectListDialog'];
  workspaces$?: ReadOnlyObservableValue<WorkspaceWithLists[]>;
  text$?: Observable<string>;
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

  /** The row at the top of lists in which new entries are typed, pasted or dropped. */
  .component('tavrinAddItemControl', {
    templateUrl: '/templates/viewModi/tavrin-add-item-control',
    controllerAs: 'addItemControlController',
    controller: inject(
      [
        '$attrs',
        '$element',
        '$injector',
        '$q',
        '$scope',
        '$translate',
        'EventKeyCodes',
        'SharedAppLogic',
        'TavrinAddItemControlInterface',
        'TavrinFileService',
        'TavrinGlobalEventService',
        'TavrinMobileService',
        'WorkspacesAndListsLiveCache',
        'appConfig',
        'tavgularBindings',
        'tavrinIsOnMobile',
      ],
      function (
        this: object,
        $attrs,
        $element,
        $injector,
        $q,
        $scope,
        $translate,
        EventKeyCodes,
        SharedAppLogic,
        { events: { namespace }, data, classes },
        TavrinFileService,
        TavrinGlobalEventService,
        TavrinMobileService,
        WorkspacesAndListsLiveCache,
        appConfig,
        tavgularBindings,
        tavrinIsOnMobile,
      ) {
        const host = $scope.$parent;
        const bound = tavgularBindings<Bindings>(host, $attrs, {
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
          const selected = lists.find(({ id }) => id === selectedList$.getValue()?.id);
          // it may have been renamed, or hold tasks now
          if (selected) selectedList$.setValue(selected);
          else setSelectedList(lists[0]);
        };
        // a selected list that is not offered, such as a public one, is kept until others are offered
        onScopeEnd($scope, workspacesWithLists$.stream(chooseOfferedList));

        if (!selectedList$.getValue()) {
          console.error('tavrinAddItemControl: Please pass a valid list via the "list" attribute.');
          console.error('got', selectedList$.getValue());
          return;
        }

        const adding = followAdding($injector, $scope, text$);
        let creations = 0;

        /** Texts that could not be saved and were put back at the start of the input. */
        let returned = '';
        /** Puts back text that could not be saved, before what the user is typing now. */
        function restoreText(text: string) {
          if (!text) return;
          const present = text$.getValue();
          const isThere = returned !== '' && `${present}\n`.startsWith(`${returned}\n`);
          const typed = isThere ? present.slice(returned.length + 1) : present;
          returned = isThere ? `${returned}\n${text}` : text;
          text$.setValue(typed ? `${returned}\n${typed}` : returned);
        }

        const failure = makeFailureToast($injector, 'ADD_ENTRY_CONTROL.CREATION_FAILED');
        const reportFailure = () => failure.show();

        const createEntry = makeEntryCreation({
          $injector,
          scope: $scope,
          parent: parentEntry ? { entry: parentEntry, element: parentElement } : null,
          createPrototype: (args) => bound.createListEntryPrototype({ args }),
          async readFilter(selected) {
            const filter = await $q.when(host.$eval($attrs.filter, { list: selected }));
            return filter?.buildFilterCriteria ? filter.buildFilterCriteria() : (filter ?? null);
          },
          onProgress(difference) {
            creations += difference;
            if (showSpinnerDuringCreation) spinnerIsVisible$.setValue(creations > 0);
          },
          onCreated: (entry) => bound.onListEntriesCreated({ args: { listEntries: [entry] } }),
          onFailed: restoreText,
        });
        const line = { $injector, selectedList$, text$, createEntry, restoreText, reportFailure, focus };
        const { splitPasted, createEntriesForFiles } = makeSeveralEntries(line);

        /** Reads the text and the list immediately: what the user does afterwards belongs to the next entry. */
        function save(parameters: { listEntryPrototype?: object; indexInBuffer?: number } = {}): Promise<ListEntry> | undefined {
          const { listEntryPrototype, indexInBuffer } = validateParameters(parameters, saveParameters);
          const text = text$.getValue();
          if (!text && isEmpty(listEntryPrototype)) return undefined;
          text$.setValue('');
          adding.onAdded();
          return createEntry(text, selectedList$.getValue(), { listEntryPrototype, indexInBuffer });
        }
        function saveTyped() {
          failure.clear();
          void save()?.catch(reportFailure);
        }

        $element.on('paste', ({ originalEvent }: JQuery.TriggeredEvent) => void splitPasted(originalEvent as ClipboardEvent));
        onScopeEnd(
          $scope,
          TavrinFileService.onFilesPasted((files) => {
            if (TavrinGlobalEventService.hasKeyListenerAccess(identifier)) createEntriesForFiles(files).catch(() => {});
          }),
        );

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
            return `${$translate.instant(id, SharedAppLogic.getEntryInterpolateParamsForList(selected))}${textEllipsis}`;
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
            bound.onFocus();
          },
          onBlur() {
            hasFocus$.setValue(false);
            bound.onBlur({ args: { text: text$.getValue() } });
          },
          onEsc() {
            const text = text$.getValue();
            if (text) {
              text$.setValue('');
              $injector.get('TextEditing').onUndo(() => {
                text$.setValue(text);
                focus();
              });
              return;
            }
            findInput().trigger('blur');
            active$.setValue(false);
          },
          onClickOutside(event: Event) {
            const isInDialog = (event.target as Element).closest?.('.tavrin-ui-dialog-window');
            if (isInDialog || isListSelectionDropdownOpen$.getValue()) return;
            // this click itself has set the focus, for instance on an "Add" button beside the input
            if (focusedAt > event.timeStamp) return;
            // clicking on something that cannot be focused, such as a new entry, does not blur the input
            findInput().filter(':focus').trigger('blur');
            if (text$.getValue()) return;
            setTimeout(() => $scope.$evalAsync(() => hasFocus$.getValue() || active$.setValue(false)), tavrinIsOnMobile ? 100 : 0);
          },
        });
        expose($scope, {
          // the accessory bar contains the button while it is visible
          accessoryBarIsVisible$: TavrinMobileService.accessoryBarIsVisible$,
          createEntriesForFiles,
          /** Failures have been reported to the user. */
          dropFiles: (files: readonly File[]) => void createEntriesForFiles(files).catch(() => {}),
        });

        // `onFocus` and `onBlur` are called in a later turn, when the user may already have pressed the next key
        $element
          .on('focusin', '.tavrin-ui-dynamic-input', () => {
            // while the input is empty, the list handles the keys that move the selection
            TavrinGlobalEventService.requestExclusiveKeyListenerAccess(
              identifier,
              (event) => !adding.isForPage(event) && (text$.getValue() !== '' || !keysOfLists.has(Number(event.keyCode))),
            );
          })
          .on('focusout', '.tavrin-ui-dynamic-input', () => TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(identifier));
        $element.on('focusin', () => {
          focusedAt = performance.now();
          $scope.$evalAsync(() => active$.setValue(true));
        });
        $element.data(data.api, { setSelectedList });
        // the control may be removed while it has the focus
        onScopeEnd($scope, () => TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(identifier));
        onScopeEnd($scope, () => jQuery($element).removeData(data.api));
      },
    ),
  });
