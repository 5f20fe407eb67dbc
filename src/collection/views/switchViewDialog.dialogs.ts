/*
 * Builds the dialog that lists the views of a list and lets the user switch, reorder, configure
 * and create them. The views come from the caller's stream if there is one, otherwise from the
 * store, and each record becomes a view model. They then pass through withoutEntries and are split
 * into a private and a public section for the template. Choosing a view goes to goToView, and
 * dropping one dispatches a reorder action to the store, whose stream is the source of the
 * displayed order.
 */
import { followMissingRight, followRight, followRightInAll } from '../../binding/followRight';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { listViewModi } from '../../shared/constants/views';
import { CODES, type View } from '../../shared/records';
import type { DragAndDropConfiguration, ModelDrop } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import { goToView } from './openView';
import { withoutEntries } from './withoutEntries';

/** The settings of a view open as the next page of the dialog with the list of views. */
const containerKey = 'tavrin-view-settings-dialog';

// The factory first receives its services and then returns a function that takes the observables
// of one opening, so each call creates its own dialog.
lazyModule('tavrin.dialogs').factory(
  'SwitchViewDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) =>
      ({ list$, views$: givenViews$, defaultBeforeAnchorUuid$ }) =>
        TavrinUiDialogService.createDialog({
          listId: list$.getValue().id,
          title: $translate.instant('CHOOSE_VIEW_DROPDOWN.VIEWS'),
          templateUrl: '/templates/viewModi/tavrin-switch-view-dialog',
          containerKey,
          controller: inject(
            [
              '$dialog',
              '$scope',
              'AuthenticationService',
              'CollectionService',
              'CreateListViewDialog',
              'TavrinStore',
              'TavrinUrlService',
              'ViewModel',
              'ViewSettingsDialog',
              'getTranslatedListViewModes',
            ],
            (
              $dialog,
              $scope,
              AuthenticationService,
              CollectionService,
              CreateListViewDialog,
              TavrinStore,
              TavrinUrlService,
              ViewModelOfRecord,
              ViewSettingsDialog,
              getTranslatedListViewModes,
            ) => {
              // The list is read once. The store model, the reorder right and the create dialog
              // belong to this list for as long as the dialog is open.
              const list = list$.getValue();
              const model = TavrinStore.listViews({ listId: list.id });

              // Holds the page's current view. The value is set once at the start and read again
              // from CollectionService on each change notification.
              const selectedView$ = $scope.setupObservableValue<ViewModel | null>((observable) => {
                observable.setValue(CollectionService.getView());
                return CollectionService.onSelectedViewChanged(() => observable.setValue(CollectionService.getView()));
              });
              // Starts with an empty array, so that the computed values below have something to
              // filter before the stream delivers. Each delivery creates new view models, which is
              // why views must be compared by uuid and not by identity.
              const allViews$ = $scope.setupObservableValue<ViewModel[]>((observable) => {
                const show = (views: readonly View[]) => observable.setValue(views.map((view) => new ViewModelOfRecord(view)));
                show([]);
                return givenViews$ ? givenViews$.stream(show) : model.stream(show);
              });
              const views$ = computed(
                $scope,
                [allViews$, followMissingRight($scope, TavrinStore, list$, 'getListEntries')],
                withoutEntries,
              );
              const privateViews$ = computed($scope, [views$], (views) => views.filter(({ isPublic }) => !isPublic));
              const publicViews$ = computed($scope, [views$], (views) => views.filter(({ isPublic }) => isPublic));

              const mayReorder$ = followRight($scope, TavrinStore, list, 'reorderListViews');
              const mayChangeForms$ = followRightInAll($scope, TavrinStore, list, 'createListViews');

              const createOptions = getTranslatedListViewModes().filter(({ isSupported }) => isSupported !== false);

              expose($scope, {
                list,
                // both sections are containers of the same drag-and-drop group
                dialogScope: $scope,
                selectedView$,
                sections$: computed($scope, [privateViews$, publicViews$], (privateViews, publicViews) => {
                  // Headings are needed only to tell two sections apart. With three private views
                  // and no public one, the empty section is filtered out and the remaining one has
                  // a null translateId.
                  const hasBoth = privateViews.length > 0 && publicViews.length > 0;
                  return [
                    { id: 'private', views: privateViews, translateId: hasBoth ? 'PRIVATE_VIEWS' : null },
                    { id: 'public', views: publicViews, translateId: hasBoth ? 'PUBLIC_VIEWS' : null },
                  ].filter(({ views }) => views.length > 0);
                }),
                showCreateViewButton: !givenViews$ && Boolean(AuthenticationService.currentUser$.getValue()),
                /** View types that the list does not use yet. */
                viewSuggestions$: computed($scope, [views$, mayChangeForms$], (views, mayChangeForms) =>
                  Object.values(listViewModi)
                    .filter((type) => !views.some((view) => view.type === type) && (mayChangeForms || type !== CODES.viewTypes.FORM))
                    .flatMap((type) => createOptions.find((option) => option.type === type)?.defaultName ?? [])
                    .join(', '),
                ),
                mayChangeForms$,
                formType: CODES.viewTypes.FORM,
                dragging: {
                  name: 'tavrin-list-views-dnd',
                  options: {
                    mirrorContainer: document.body,
                    // Compares with true, so that a right that is still unknown does not permit
                    // dragging.
                    moves: () => mayReorder$.getValue() === true,
                    accepts: (_item, target, source) => target === source,
                  },
                  on: {
                    'drop-model': (_event, _item, _target, _source, { target, targetIndex }: ModelDrop<View>) => {
                      // The anchor is the view directly before the dropped one. If C of A, B, C is
                      // dropped at index 1, target is A, C, B and the anchor is A. At index 0
                      // there is no predecessor, so the caller's default applies. The tabs pass
                      // their last visible tab there, which keeps a view dropped at the top of the
                      // menu behind the visible tabs. Without a default the anchor is null.
                      const beforeAnchorUuid = target[targetIndex - 1]?.uuid ?? defaultBeforeAnchorUuid$?.getValue() ?? null;
                      // the action queue reports failures
                      TavrinStore.dispatch(model.reorder({ toSortUuid: target[targetIndex].uuid, beforeAnchorUuid })).catch(() => {});
                    },
                  },
                } satisfies DragAndDropConfiguration,

                switchToView(view: ViewModel) {
                  // if the page could not show its view, none is selected, so the user can choose any other
                  const selected = selectedView$.getValue();
                  // A disabled view does not react at all, so this check comes before the
                  // comparison with the selected view.
                  if ((view as { isDisabled?: boolean }).isDisabled) return;
                  // Choosing the view that is already selected has nothing to load and just closes
                  // the dialog.
                  if (selected?.uuid === view.uuid) $dialog.cancel();
                  else void goToView(TavrinUrlService, selected, view);
                },
                // The cast leaves out null, so the template may call this only while a view is
                // selected.
                getViewSettingsDialog: () =>
                  ViewSettingsDialog({ view: selectedView$.getValue() as ViewModel, list: CollectionService.getList() }),
                getCreateListViewDialog: () => CreateListViewDialog({ list }),
              });
            },
          ),
        }),
  ),
);
