/*
 * Shows a searchable list of people and either returns the one chosen or, if addPerson is given,
 * adds people one after another while staying open. Typing starts a delayed search, while Enter
 * and the arrow key search at once; only the newest search may change what is shown. Former
 * members are gathered separately in the background and filtered locally by the same text. A
 * choice is stored first and then submitted, and the close handler resolves with it. Ending the
 * scope stops the pending search and the background loading.
 */
import { debounce, difference } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { reportCompletion, searchOnArrowDown, takeOnEnter } from '../../binding/keys/takeOnEnter';
import { whenComposed } from '../../binding/keys/typeAhead';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement, User } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { findMeantPerson } from '../../shared/utils/findMeant';
import { isFoundBy } from '../../shared/utils/foldText';
import type { VirtualElement } from '../contracts';

/** Selects a person that can be assigned in the list. People without access can be added to the list here. */
lazyModule('tavrin.dialogs').factory(
  'SelectPersonDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) =>
      ({
        personsElement,
        excludedUserIds = [],
        showAddMember,
        search: typed = '',
        withFormerMembers = false,
        addPerson,
        takesOne = false,
      }) =>
        TavrinUiDialogService.createDialog<User>({
          listId: personsElement?.listId,
          title: $translate.instant('CONTROLS.PERSONS.ASSIGN_MEMBER'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/select-person-dialog',
          controller: inject(
            ['$dialog', '$element', '$injector', '$scope', 'appConfig', 'ShareDialogService', 'TavrinStore', 'WorkspacesAndListsLiveCache'],
            ($dialog, $element, $injector, $scope, appConfig, ShareDialogService, TavrinStore, WorkspacesAndListsLiveCache) => {
              // Undefined for a field that spans many lists, and if no field is given. People are
              // then searched beyond a single list.
              const listId = personsElement?.listId;
              const list: List | undefined = WorkspacesAndListsLiveCache.lists$.getValue().find(({ id }) => id === listId);
              // A copy, because people added here are appended to it and the caller's array must
              // stay as it is.
              const excluded = [...excludedUserIds];
              const query$ = ObservableValue<string>(typed);
              const users$ = ObservableValue<User[]>([]);
              const isLoading$ = ObservableValue<boolean>(true);
              const hasSearchFailed$ = ObservableValue<boolean>(false);

              // Number of the newest search. If search 1 for "an" answers after search 2 for
              // "anna", its number no longer equals latest, so it leaves the shown people alone
              // but still returns its own hits to its caller.
              let latest = 0;
              /** The text for which people are shown. */
              let searched: string | undefined;
              /** Returns the people who were found, also if a later search has begun. Undefined if it has failed. */
              async function search(): Promise<User[] | undefined> {
                latest += 1;
                const current = latest;
                const query = query$.getValue().trim();
                isLoading$.setValue(true);
                try {
                  const found = listId
                    ? (await TavrinStore.listUsers({ listId }).search({ query, limit: 50 })).users
                    : await TavrinStore.users().search({ query, includeSelf: true });
                  // Read after the request, so that people added while it ran are left out too.
                  const others = found.filter(({ id }) => !excluded.includes(id));
                  if (current === latest) {
                    hasSearchFailed$.setValue(false);
                    users$.setValue(others);
                    searched = query;
                  }
                  return others;
                } catch (error) {
                  // keep the previous results
                  console.info(error);
                  // A failed search that has been overtaken reports nothing, because the newer one
                  // decides what is shown.
                  if (current === latest) hasSearchFailed$.setValue(true);
                  return undefined;
                } finally {
                  // An older search must not end the loading state while a newer one is still
                  // running.
                  if (current === latest) isLoading$.setValue(false);
                }
              }
              // The result can be dropped, since search handles failed requests itself and reports
              // them through the observables.
              void search();

              const formerMembers$ = ObservableValue<User[]>([]);
              let isOpen = true;

              /** Returns the fields that name people: the given one, or for a field of many lists that of each list. */
              async function findFields(): Promise<ListElement[]> {
                // Without a field there is nothing to look through, and a field of a single list
                // stands for itself. Only a field that spans lists goes on to be resolved per
                // list.
                if (!personsElement || listId) return personsElement ? [personsElement] : [];
                const { concretizeVirtualElement } = $injector.get('VirtualElementsService');
                const virtualElement = personsElement as unknown as VirtualElement;
                const fields = WorkspacesAndListsLiveCache.lists$.getValue().map(async (shown) => {
                  // users who may only add entries to a list cannot load its fields
                  const listElements = await TavrinStore.elements({ listId: shown.id })
                    .load()
                    .catch(() => []);
                  // A list without a matching field adds nothing.
                  return concretizeVirtualElement({ list: shown, listElements, virtualElement }) ?? [];
                });
                return (await Promise.all(fields)).flat();
              }

              /** People who have left are found in the entries, of which the board's columns name each person once. */
              async function loadFormerMembers() {
                const members = listId
                  ? (await TavrinStore.listUsers({ listId }).search({ query: '', limit: Number.MAX_SAFE_INTEGER })).users
                  : [$injector.get('AuthenticationService').currentUser, ...(await TavrinStore.users().loadAllCollaborators())];
                // Everyone who needs no loading: present members, and the people excluded by the
                // caller. Members without an id are skipped.
                let known = [...members.flatMap((member) => member?.id ?? []), ...excludedUserIds];
                // one list after the other, so that a search does not wait for all of them
                for (const field of await findFields()) {
                  // Checked before each field, so closing the dialog prevents further requests.
                  if (!isOpen) return;
                  const columns = { elementIdX: field.id, elementIdY: null, filter: null, aggregateParams: null, orderBy: null };
                  const { kanbanCountData } = await TavrinStore.entries({ listId: field.listId }).loadAggregationsForKanbanView(columns);
                  const named = kanbanCountData.totalPerColumn.flatMap((column) => getEntryValue(column, field, 'persons') ?? []);
                  // Known ids grow with each field, so a person named in several lists is loaded
                  // once. With 1 and 2 known, a list naming 2 and 3 loads 3; the next, naming 3
                  // and 4, loads only 4.
                  const ids = difference(named, known);
                  known = [...known, ...ids];
                  // Appended field by field, so people appear as soon as their list is done, and
                  // those already found stay if a later list fails.
                  if (ids.length) formerMembers$.setValue([...formerMembers$.getValue(), ...(await TavrinStore.users().loadByIds(ids))]);
                }
              }
              // without them, the members can still be chosen
              if (withFormerMembers) loadFormerMembers().catch((error) => console.info(error));
              // Waits for a pause of 100 ms in typing, so that fast input does not send a request
              // per key.
              const searchSoon = debounce(search, 100);
              const stop = query$.onChange(searchSoon);
              onScopeEnd($scope, () => {
                isOpen = false;
                stop();
                searchSoon.cancel();
              });

              let chosen: User | undefined;
              function choose(user: User) {
                // Must be set before submitting, as the close handler reads it.
                chosen = user;
                $dialog.submit();
              }
              $dialog.setCloseHandler(({ isSubmit, resolve, reject }) => {
                // A submit without a chosen person counts as cancelling.
                if (isSubmit && chosen) resolve(chosen);
                else reject();
              });

              const shownFormerMembers$ = computed($scope, [formerMembers$, query$], (users, query) =>
                users.filter(({ displayname }) => isFoundBy(query.trim(), displayname)),
              );
              function searchNow(text: string) {
                query$.setValue(text);
                // Comes after setting the query, because that change schedules a delayed search,
                // which would repeat the one started here.
                searchSoon.cancel();
                return search();
              }
              // Takes the person meant by the text. It waits for its own search instead of using
              // the people shown, which may still belong to an earlier text. If the search fails
              // or nobody is clearly meant, the dialog stays as it is.
              async function takeFound(text: string) {
                const found = await searchNow(text);
                if (!found) return;
                const hits = [...found, ...shownFormerMembers$.getValue()];
                const { taken } = findMeantPerson(hits, text);
                if (!taken) return;
                if (!addPerson) return choose(taken);
                await addPerson(taken);
                // Only after addPerson has succeeded, so a person who could not be added can still
                // be found.
                excluded.push(taken.id);
                // the next name
                await whenComposed();
                // Clearing the text also schedules a new search, whose results no longer contain
                // the person just added.
                query$.setValue('');
                // Closes with cancel, since no person was chosen for the dialog's result; the
                // adding has already been done by addPerson.
                if (takesOne && !reportCompletion()) $dialog.cancel();
              }
              takeOnEnter($element, (text) => {
                if (text) return takeFound(text);
                // The list began as a copy of the caller's, so being longer means that someone was
                // added. Enter on an empty field then closes the dialog, and otherwise is not
                // acted on here.
                const hasAdded = excluded.length > excludedUserIds.length;
                return hasAdded ? Promise.resolve($dialog.cancel()) : undefined;
              });
              // No new search is needed if the people shown already belong to this text. Otherwise
              // the promise gives true even for an empty result, and false only if the search
              // failed.
              searchOnArrowDown($scope, $element, (text) => (text === searched ? undefined : searchNow(text).then(Boolean)));

              // The list is offered for sharing only if it was found in the cache, showAddMember
              // is not exactly false and the configuration allows it. Leaving showAddMember out
              // therefore permits it.
              expose($scope, {
                query$,
                users$,
                formerMembers$: shownFormerMembers$,
                isLoading$,
                hasSearchFailed$,
                listToShare: list && showAddMember !== false && appConfig.getInContext('canListBeShared', { list }) ? list : undefined,
                choose,
                // The person added in the other dialog is chosen right away, which also closes
                // this one.
                addMember: () =>
                  ignoreCancel(
                    ShareDialogService.openListAddMemberModal({
                      list: list as List,
                      initialSearch: query$.getValue().trim(),
                      containerKey: $dialog.containerKey,
                    }).then(choose),
                  ),
              });
            },
          ),
        }),
  ),
);
