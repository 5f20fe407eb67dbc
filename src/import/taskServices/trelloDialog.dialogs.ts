/*
 * Lets the user choose Trello boards and imports them into the given workspace. The boards are
 * loaded once when the dialog opens; a computed value turns them into groups by organization,
 * whose rows also show the lists that were imported from each board earlier. Selected ids are kept
 * apart from the boards and are matched with them again on submit.
 */
import { groupBy, noop, orderBy, xor } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { moment } from '../../shared/dateTime';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { TrelloBoard } from '../contracts';

lazyModule('tavrin.dialogs').factory(
  'CreateListFromTrelloDialog',
  inject(
    ['$translate', 'ImportLogic', 'TavrinUrlService', 'TrelloService'],
    ($translate, logic, TavrinUrlService, TrelloService) => (parameters) =>
      logic.createDialog('TRELLO', () => {
        const { workspace } = validateParameters(parameters, { workspace: { type: 'object' } });
        return {
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-create-list-from-trello',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const boards$ = ObservableValue<TrelloBoard[]>([]);
            const isLoading$ = ObservableValue<boolean>(true);
            const selectedIds$ = ObservableValue<string[]>([]);

            // The service resolves even after a failure, so there is no rejection to handle. An
            // empty array is truthy: a user without boards sees an empty dialog, not a cancelled
            // one.
            void TrelloService.getTrelloBoards().then((boards) => {
              // the service has shown the failure
              if (!boards) return $dialog.cancel();
              boards$.setValue(boards);
              isLoading$.setValue(false);
            });

            // The age is a finished text, worked out when the boards arrive. It does not grow
            // while the dialog stays open.
            const toRow = ({ id, name, existingLists }: TrelloBoard) => ({
              id,
              name,
              imports: existingLists.map((list) => ({
                ...list,
                href: TavrinUrlService.getListHref({ listShortId: list.shortId, listName: list.name }),
                age: moment(list.created_at).fromNow(),
              })),
            });
            // Boards without an organization share the key "". Since `!id` is true for that key
            // and true sorts first in descending order, their group leads; the others follow by
            // descending id. The keys "a1", "" and "b2" come out as "", "b2", "a1".
            const toGroups = (boards: TrelloBoard[]) =>
              orderBy(
                Object.entries(groupBy(boards, ({ idOrganization }) => idOrganization ?? '')).map(([id, members]) => ({
                  id,
                  name: members[0].organization?.name ?? $translate.instant('TRELLO_IMPORT.DEFAULT_ORGANIZATION'),
                  boards: members.map(toRow),
                })),
                [({ id }) => !id, 'id'],
                ['desc', 'desc'],
              );

            expose($scope, {
              isLoading$,
              selectedIds$,
              groups$: computed($scope, [boards$], toGroups),
              openList(event: MouseEvent, { shortId }: { shortId: string }) {
                // the click must not toggle the row; the browser handles clicks with a modifier key
                event.stopPropagation();
                if (event.ctrlKey || event.metaKey || event.shiftKey) return;
                // Stops the browser from following the `href`, because the next line opens the
                // list inside the application.
                event.preventDefault();
                TavrinUrlService.goToListState({ listShortId: shortId });
              },
              // Adds the id if it is missing and removes it if it is present.
              toggle: (id: string) => selectedIds$.setValue(xor(selectedIds$.getValue(), [id])),
            });

            logic.importOnSubmit(
              $dialog,
              () => {
                // Filters the boards and not the ids, so the import follows the loaded order,
                // whatever the order of the clicks. With nothing selected, null is returned and no
                // request is sent.
                const selected = boards$.getValue().filter(({ id }) => selectedIds$.getValue().includes(id));
                return selected.length ? TrelloService.importTrello(workspace.id, selected) : null;
              },
              // the service has shown the failure
              noop,
            );
          }),
        };
      }),
  ),
);
