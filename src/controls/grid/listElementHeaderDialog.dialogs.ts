/*
 * Creates the menu for one field of a list, as it is used in a certain view. The filter editors
 * and the views are loaded first; then the controller follows the field and the user's rights, and
 * exposes them to the template together with an action for each row. A new name goes to the store,
 * settings of the column go to the view and are saved with it, and the other actions lead to
 * further dialogs or services. What is followed is tied to the scope of the dialog.
 */
import { pick } from 'lodash-es';
import { followRight } from '../../binding/followRight';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { computed, expose, followResource, onScopeEnd } from '../../binding/screen';
import { editName } from '../../binding/texts/recordText';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { listViewModi } from '../../shared/constants/views';
import type { FilterTree, View } from '../../shared/records';
import { groupBoardBy } from '../../shared/utils/views/boards';
import { readElementConfig } from '../../shared/utils/views/elementConfig';
import { followBoardGrouping } from '../elementDialogs/boardGrouping';
import { makeTitle } from '../makeTitle';
import { makeColumnFilter } from './columnFilter';

/** The menu of a column header. It stays open while the user renames the field or filters by it. All other rows close the menu. */
lazyModule('tavrin.dialogs').factory(
  'ListElementHeaderDialog',
  inject(
    ['$injector', '$translate', 'tavrinLazyLoad', 'TavrinStore', 'TavrinUiDialogService'],
    ($injector, $translate, tavrinLazyLoad, TavrinStore, TavrinUiDialogService) =>
      ({ list, view, listElement, listElements, filterTree, listEntriesFilteredTotal = 0 }) =>
        TavrinUiDialogService.createDialog({
          listId: list.id,
          title: $translate.instant('BULK_OPERATIONS.ELEMENT_SELECTION_HEADING'),
          templateUrl: '/lazy-modules/tavrin.dialogs/list-element-header-dialog',
          resolve: {
            // A failure is passed on here, unlike one of the views below, which is swallowed and
            // leaves `views` undefined.
            termEditors: () => tavrinLazyLoad.load('tavrin.controls.filter'),
            // Load the views that use the field before the menu opens. Their rows are above the one that deletes the field, and
            // must not move it later.
            views: () =>
              TavrinStore.listViews({ listId: list.id })
                .load()
                .catch(() => {}),
          },
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const listId = list.id;
            const model = TavrinStore.element({ listId, uuid: listElement.uuid });
            // Starts with the field as the caller knows it, then follows the store. Actions such
            // as the settings read `element$.getValue()`, so they get a name that was changed in
            // this menu.
            const element$ = followResource($scope, model, listElement);
            const elementcategory = TavrinStore.getEcMap()[listElement.elementcategory];
            const columnFilter = makeColumnFilter($injector, list, listElement);
            onScopeEnd($scope, columnFilter.destroy);

            const mayRename$ = followRight($scope, TavrinStore, list, 'updateListElements');
            // True at the start, and false as soon as the field is no longer among those of the
            // list, for example if it is removed while the menu is open. Renaming needs this as
            // well as the right.
            const isThere$ = followResource($scope, TavrinStore.elements({ listId }), true, ({ elements }) =>
              elements.some(({ uuid }) => uuid === listElement.uuid),
            );
            const canRename$ = computed($scope, [mayRename$, isThere$], (mayRename, isThere) => mayRename && isThere);

            // The menu is submitted before the action runs, so a dialog that the action opens does
            // not compete with it. The result is returned, which lets a caller wait for the
            // action.
            const closeAnd = (action: () => unknown) => () => {
              $dialog.submit();
              return action();
            };

            expose($scope, {
              list,
              listElements,
              element$,
              elementcategory,
              name: editName($scope, $injector, element$, (changes) => TavrinStore.dispatch(model.update(changes))),
              canRename$,
              elementFilter: columnFilter.filter,
              showEnableAggregation: readElementConfig(view.getSettings(), listElement)?.aggregationId === null,
              canGroupBoard$: followBoardGrouping($injector, $scope, list, elementcategory.name),
              // reminders require an account
              hasReminders: elementcategory.name === 'Date' && Boolean($injector.get('AuthenticationService').currentUser),
              // Compared by uuid, because the loaded views are not the same objects as the model
              // in `view`.
              isCurrentView: ({ uuid }: View) => uuid === view.uuid,

              openElementSettings: closeAnd(async () => {
                const makeDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ElementDetailsDialog');
                const dialog = await makeDialog({ list, element: element$.getValue(), elements: listElements });
                // Cancelling the settings is a normal end here, not a failed action.
                await ignoreCancel(dialog.open());
              }),
              hideElement: closeAnd(() => {
                // Concerns only this view: the field and its values stay as they are. The setting
                // is changed in the model first, and `save` then stores it.
                view.setElementConfig(listElement, { isHidden: true });
                return view.save();
              }),
              enableAggregation: closeAnd(() => {
                // Null stands for a column whose aggregation is switched off, and only then
                // `showEnableAggregation` is true. Setting undefined takes this back without
                // choosing a particular aggregation.
                view.setElementConfig(listElement, { aggregationId: undefined });
                return view.save();
              }),
              openBulkActionDialog: closeAnd(() =>
                ignoreCancel(
                  $injector.get('BulkOperationService').openModalAndSetValues({
                    list,
                    // The filter may have been changed in this menu.
                    filter: $injector.get('CollectionService').getFilterFor({ listId }) ?? filterTree ?? ({} as FilterTree),
                    listEntriesFilteredTotal: $injector.get('CollectionService').countFilteredEntries() || listEntriesFilteredTotal,
                    availableListElementsInDialog: listElements,
                    selectedListElementInDialog: element$.getValue(),
                    elementcategories: Object.values(TavrinStore.getEcMap()),
                  }),
                ).catch((reason) => console.warn('The entries were not changed.', reason)),
              ),
              setElementAsPrimary: closeAnd(() => makeTitle($injector, element$.getValue())),
              useElementAsKanbanGrouping: closeAnd(async () => {
                const ViewModel = $injector.get('ViewModel');
                // Without a board, another type of view would be preferred.
                const preferred = { viewType: listViewModi.KANBAN, autoCreatePreferredViewType: true };
                const board = new ViewModel(await TavrinStore.listViews({ listId }).loadPreferred(preferred));
                // The later spread wins: an `aggregateBy` that the board already has is kept. If
                // it has none, `pick` returns an empty object and the result of `groupBoardBy`
                // stays unchanged.
                board.extendSettings({ ...groupBoardBy(listElement), ...pick(board.getSettings(), 'aggregateBy') });
                // Saved before the page goes there, so that the board is opened with its new
                // grouping.
                await board.save();
                await $injector.get('TavrinUrlService').goToViewState({ viewShortId: board.shortId });
              }),
              setReminderTemplate: closeAnd(() => {
                const templates = $injector.get('ReminderTemplateService');
                const reminderTemplate = templates.getReminderTemplate({ listId, elementId: listElement.id });
                // An existing template is handed to the dialog to be changed. Without one, the
                // same dialog adds a template for this field.
                const mode = reminderTemplate ? 'change' : 'add';
                return ignoreCancel(templates.openReminderTemplateModal({ mode, listElement, listId, reminderTemplate }));
              }),
            });
          }),
        }),
  ),
);
