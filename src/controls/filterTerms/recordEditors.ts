/*
 * Provides the editors for terms that point at records: people, references and subentries. Each
 * one copies the term's values into observables when it is created, and derives what the template
 * shows from them. Edits go into the observables first and then through editor.change, which
 * updates the term and notifies the filter. People and references are written at once, while the
 * subentries editor collects its changes and writes them together. Records are loaded just for
 * display, so a failed load leaves the ids in the term as they are.
 */
import { isEqual, keyBy, union } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { filterTermModi } from '../../shared/constants/filters';
import { defaultListIconClassNames } from '../../shared/constants/lists';
import type { List, ListElement, ListEntry, User, Uuid } from '../../shared/records';
import { isInModus, isTermActive } from './isTermActive';
import { editorDirective } from './termEditor';

const { EMPTY, CONTAINS_CURRENT_USER } = filterTermModi;

lazyModule('tavrin.controls.filter')
  .directive(
    'kelbroUiPersonsFilter',
    inject(
      ['$translate', 'AuthenticationService', 'connectTermEditor', 'tavrinLazyLoad', 'TavrinStore'],
      ($translate, AuthenticationService, connectTermEditor, tavrinLazyLoad, TavrinStore) =>
        editorDirective('/lazy-modules/tavrin.controls.filter/personsFilter', (scope, attributes) => {
          const editor = connectTermEditor(scope, attributes);
          const { filterTerm } = editor;
          const ids$ = ObservableValue<number[]>(filterTerm.filterPersons ?? []);
          // Holds the records of people who were loaded or picked, as a source of names. Who
          // belongs to the selection is decided by ids$ alone.
          const users$ = ObservableValue<readonly User[]>([]);
          if (ids$.getValue().length > 0) {
            // people that fail to load are shown without a name
            TavrinStore.users()
              .loadByIds(ids$.getValue())
              .then(
                (users) => users$.setValue([...users$.getValue(), ...users]),
                () => {},
              );
          }

          // Without an argument this tests the term's current modus; a caller can also pass
          // another modus to test.
          const isModeAboutCurrentUser = (modus = filterTerm.modus) => isInModus({ modus }, CONTAINS_CURRENT_USER);
          const isModeWithoutPersonIds = (modus = filterTerm.modus) => isInModus({ modus }, EMPTY, CONTAINS_CURRENT_USER);
          // Keeps the full selection in ids$ even when the modus takes no ids. With 4 and 7
          // selected under EMPTY, the term gets an empty array while the editor still holds both,
          // so a later edit under another modus writes them again.
          function setIds(ids: number[]) {
            ids$.setValue(ids);
            editor.change({ filterPersons: isModeWithoutPersonIds() ? [] : ids });
          }

          expose(editor, {
            currentUser$: AuthenticationService.currentUser$,
            isModeAboutCurrentUser,
            isModeWithoutPersonIds,
            filterPersons$: computed(scope, [ids$, users$], (ids, users) => {
              // The result follows the order of the ids, not the order in which the users arrived.
              // A user who is in users$ twice still appears once.
              const usersById = keyBy(users, 'id');
              return ids.map((id): Partial<User> => usersById[id] ?? { id, displayname: $translate.instant('UNKNOWN_USER') });
            }),
            // Hands over the element only if it has a uuid property, and leaves out people who are
            // already selected.
            AddFilterPersonDialog: () =>
              tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'SelectPersonDialog',
              )({
                personsElement: 'uuid' in filterTerm.element ? filterTerm.element : undefined,
                excludedUserIds: ids$.getValue(),
                showAddMember: false,
                withFormerMembers: true,
              }),
            addFilterPerson(user: User) {
              // The record has to be stored before the id. The other way round, the list could be
              // computed with an id whose user is not known yet, and show the placeholder name.
              users$.setValue([...users$.getValue(), user]);
              // Adding a person twice has no effect on the list: 3 and 8 plus another 8 stays 3
              // and 8.
              setIds(union(ids$.getValue(), [user.id]));
            },
            removeFilterPerson: ({ id }: User) => setIds(ids$.getValue().filter((other) => other !== id)),
          });
        }),
    ),
  )

  .directive(
    'kelbroUiReferencesFilter',
    inject(
      ['$translate', 'connectTermEditor', 'tavrinLazyLoad', 'TavrinStore', 'utils'],
      ($translate, connectTermEditor, tavrinLazyLoad, TavrinStore, utils) =>
        editorDirective('/lazy-modules/tavrin.controls.filter/referencesFilter', (scope, attributes) => {
          const editor = connectTermEditor(scope, attributes);
          const { filterTerm } = editor;
          const { elementData } = filterTerm.element as ListElement;
          // References point to the child list of their element. Other categories that use this
          // editor, such as Dependencies, point to entries of the list being filtered.
          const isOfOtherList = filterTerm.elementcategory.name === 'References';
          const targetList: List = isOfOtherList ? (elementData.childList as List) : editor.list;
          const targetListElements = isOfOtherList ? (elementData.childListElements as ListElement[]) : editor.listElements;

          const uuids$ = ObservableValue<Uuid[]>(filterTerm.filterReferences ?? []);
          // Loads the entries again when the selection changes. An empty selection or a missing
          // target list yields no entries without a request, and so does a failed request.
          const entries$ = scope.AsyncComputedObservableValue(
            [uuids$],
            (uuids) =>
              uuids.length && targetList
                ? TavrinStore.entries({ listId: targetList.id })
                    .loadViaUUID({ uuids })
                    .catch(() => [])
                : [],
            [] as ListEntry[],
          );
          // Writes the selection to the term whatever its modus is, unlike the editor for people,
          // which writes an empty array for some modi.
          function setUuids(filterReferences: Uuid[]) {
            uuids$.setValue(filterReferences);
            editor.change({ filterReferences });
          }

          expose(editor, {
            targetList,
            targetListEntryName: utils.getListEntryNameForList({ list: targetList }),
            targetListIconClassNames: targetList?.iconClassNames || defaultListIconClassNames,
            isEmptyMode: () => isInModus(filterTerm, EMPTY),
            filterReferences$: computed(scope, [uuids$, entries$], (uuids, entries) => {
              // A uuid without a loaded entry keeps its place and gets a placeholder that still
              // carries the uuid, so removeFilterReference works for it too.
              const entriesByUuid = keyBy(entries, 'uuid');
              return uuids.map(
                (uuid): Partial<ListEntry> => entriesByUuid[uuid] ?? { uuid, displayString: $translate.instant('ERRORS.NOT_FOUND.NAME') },
              );
            }),
            AddFilterReferenceDialog: () =>
              tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'SelectReferenceDialog',
              )({ childList: targetList, childListElements: targetListElements, excludedUUIDs: uuids$.getValue(), allowCreation: false }),
            addFilterReference: ({ uuid }: ListEntry) => setUuids(union(uuids$.getValue(), [uuid])),
            removeFilterReference: ({ uuid }: ListEntry) => setUuids(uuids$.getValue().filter((other) => other !== uuid)),
          });
        }),
    ),
  )

  .directive(
    'kelbroUiSubentriesFilter',
    inject(
      ['$translate', 'CollectionService', 'connectTermEditor', 'tavrinLazyLoad', 'TavrinStore'],
      ($translate, CollectionService, connectTermEditor, tavrinLazyLoad, TavrinStore) =>
        editorDirective('/lazy-modules/tavrin.controls.filter/subentriesFilter', (scope, attributes) => {
          const editor = connectTermEditor(scope, attributes);
          const { filterTerm, filter } = editor;
          // Brings the flag in line with the stored values when the editor opens. The filter is
          // not notified, since no value has changed.
          filterTerm.active = isTermActive(filterTerm);
          const [minSliderValue, maxSliderValue] = [0, 9];
          // Number.isFinite converts nothing, so undefined, null and numeric strings take the
          // fallback, while a stored 0 is kept.
          const orElse = (value: unknown, fallback: number) => (Number.isFinite(value) ? (value as number) : fallback);

          const lower$ = ObservableValue<number>(orElse(filterTerm.lower, minSliderValue));
          const upper$ = ObservableValue<number>(orElse(filterTerm.upper, maxSliderValue));
          // Has three states: true, false, and null for no restriction. The type check keeps a
          // stored false apart from a missing value.
          const connected$ = ObservableValue<boolean | null>(typeof filterTerm.connected === 'boolean' ? filterTerm.connected : null);
          const ancestorUuid$ = ObservableValue<Uuid | null>(filterTerm.ancestorUuid ?? null);
          const includeAncestor$ = ObservableValue<boolean | null>(filterTerm.includeAncestor ?? null);

          // The keys are the property names of the term, because the whole object is passed to
          // editor.change. Renaming one here would write to a different property.
          const values$ = computed(
            scope,
            { lower: lower$, upper: upper$, connected: connected$, ancestorUuid: ancestorUuid$, includeAncestor: includeAncestor$ },
            (values) => values,
          );
          // Remembers the last values sent to the term, starting with those shown on opening.
          // Opening the editor therefore writes nothing, and moving the lower slider from 0 to 3
          // and back to 0 within the delay writes nothing either.
          let written = values$.getValue();
          // a selection often changes several of them at once
          onScopeEnd(
            scope,
            ObservableValue.debounce(values$, 100).onChange((values) => {
              if (isEqual(values, written)) return;
              written = values;
              // Writes all five values together, including untouched ones. If a term had no bounds
              // and only connected is set to true, it also receives lower 0 and upper 9.
              editor.change(values);
            }),
          );

          const connectedOptions = [
            { connected: null, translateId: 'CONNECTED_AND_UNCONNECTED_ENTRIES' },
            { connected: true, translateId: 'CONNECTED_ENTRIES' },
            { connected: false, translateId: 'UNCONNECTED_ENTRIES' },
          ];
          // Falls back to the first option, whose connected is null, so callers get an option for
          // any value.
          const findOption = (connected: boolean | null) =>
            connectedOptions.find((option) => option.connected === connected) ?? connectedOptions[0];

          expose(editor, {
            minSliderValue,
            maxSliderValue,
            lower$,
            upper$,
            connected$,
            includeAncestor$,
            currentlyOpenList$: ObservableValue(CollectionService.getList()),
            ancestor$: scope.AsyncComputedObservableValue(
              [ancestorUuid$],
              (uuid): PromiseLike<Partial<ListEntry>> | null => {
                // Without an ancestor there is nothing to load, and the template gets null. A
                // missing entry and a failed load both give the placeholder, which keeps the uuid.
                if (!uuid) return null;
                const placeholder = { uuid, displayString: $translate.instant('ERRORS.NOT_FOUND.NAME') };
                return TavrinStore.entry({ listId: filter.listId, uuid })
                  .load()
                  .then(
                    (entry) => (entry ?? placeholder) as Partial<ListEntry>,
                    () => placeholder,
                  );
              },
              null,
            ),
            // An unset value counts as false here, so the first toggle turns null into true.
            toggleIncludeAncestor: () => includeAncestor$.setValue(!includeAncestor$.getValue()),
            getSelectAncestorDialog: () =>
              tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'SelectReferenceDialog',
              )({
                childList: CollectionService.getList()!,
                dialogTitle: $translate.instant('SELECT_ANCESTOR_ENTRY'),
                allowCreation: false,
              }),
            // Selecting an ancestor lifts the restriction to connected or unconnected entries. The
            // ancestor itself is included by default, but an earlier choice of false survives,
            // because only null is replaced. The debounce above lets the three assignments reach
            // the term as one change.
            handleSelectAncestorResult({ uuid }: ListEntry) {
              connected$.setValue(null);
              ancestorUuid$.setValue(uuid);
              includeAncestor$.setValue(includeAncestor$.getValue() ?? true);
            },
            // Both values are cleared together, so that the next ancestor starts with the default
            // of being included again. The other restrictions stay as they are.
            clearAncestor() {
              ancestorUuid$.setValue(null);
              includeAncestor$.setValue(null);
            },
            getConnectedDisplayString: (connected: boolean | null) => $translate.instant(findOption(connected).translateId),
            getSelectConnectedDialog: () =>
              tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'TavrinUiSelectDialog',
              )({
                titleTranslateId: 'CONNECTED_ENTRIES',
                key: 'translateId',
                displayKey: 'translateId',
                translateOptions: true,
                options: connectedOptions,
                initialOption: findOption(connected$.getValue()),
              }),
            // A result of null and the option for both kinds of entries have the same effect:
            // connected becomes null.
            handleSelectConnectedResult: (option: { connected: boolean | null } | null) => connected$.setValue(option?.connected ?? null),
          });
        }),
    ),
  );
