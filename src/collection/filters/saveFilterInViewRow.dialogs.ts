/*
 * Offers rows that make the current filter the one a view opens with, or remove it again. The
 * filter and the selected view are followed as observables, from which the states shown in the
 * template are computed. Both actions write to the view's settings through one function, which
 * then saves the view. A view refers to a saved filter by id and holds an unsaved one as a tree,
 * and the comparison and the saving must agree on this.
 */
import { isEqual } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import type { ViewModel, ViewSettings } from '../../workspaces/contracts';
import type { ListFilter } from '../contracts';

/** Returns whether the view opens with this filter. Saved filters are compared by id, others by their tree. */
export function isFilterOfView(filter: ListFilter, view: ViewModel | null): boolean {
  if (!view) return false;
  const settings = view.getSettings();
  if (Number.isFinite(filter.id)) return settings.filterId === filter.id;
  const tree = filter.buildFilterCriteria();
  // An empty filter is stored as null, which isEqual would not match with an empty tree. Two empty
  // filters are therefore compared by their emptiness first.
  return (isFilterEmpty(tree) && isFilterEmpty(settings.filter)) || isEqual(tree, settings.filter);
}

/** Rows that set or remove the filter with which the view opens. */
lazyModule('tavrin.dialogs').component('tavrinSaveFilterInViewRow', {
  template: `<tavrin-ui-list-row action tav-if="view$ && offersToSave$" tav-disabled="isSaved$" ng-click="saveFilterInView()">
      <tavrin-ui-list-row-title tav-bind="'SET_AS_DEFAULT_FILTER_FOR_VIEW' | translate: { view: view$.name }"></tavrin-ui-list-row-title>
      <tavrin-ui-list-row-sub-title tav-if="isForAll$" translate="PUBLIC_VIEW"></tavrin-ui-list-row-sub-title>
    </tavrin-ui-list-row>
    <tavrin-ui-list-row destructive-action tav-if="view$ && isSaved$ && !isEmpty$" ng-click="clearFilterInView()">
      <tavrin-ui-list-row-title tav-bind="'REMOVE_FILTER_FROM_VIEW' | translate: { view: view$.name }"></tavrin-ui-list-row-title>
      <tavrin-ui-list-row-sub-title tav-if="isForAll$" translate="PUBLIC_VIEW"></tavrin-ui-list-row-sub-title>
    </tavrin-ui-list-row>`,
  controller: inject(
    ['$attrs', '$scope', 'appConfig', 'CollectionService', 'TavrinStore', 'tavgularComponentBindings'],
    ($attrs, $scope, appConfig, CollectionService, TavrinStore, tavgularComponentBindings) => {
      const given$ = tavgularComponentBindings<{ filter$: ReadOnlyObservableValue<ListFilter> }>($scope, $attrs, { filter$: '<' }).filter$;
      // notify on every change of the filter, although it stays the same object
      const filter$ = $scope.setupObservableValue<ListFilter>((observable) => {
        // Does nothing until a first filter is followed.
        let stopFollowing = () => {};
        const stop = given$.stream((filter) => {
          // The former filter must be let go before the next one is followed, or a late change to
          // it would put it back into the observable.
          stopFollowing();
          observable.setValue(filter);
          stopFollowing = filter.onChange(() => observable.setValue(filter));
        });
        // The second entry is a function that reads stopFollowing when it is called. Passing the
        // variable itself would end only the subscription that existed at this moment.
        return [stop, () => stopFollowing()];
      });
      const view$ = ObservableValue<ViewModel | null>(CollectionService.getView());
      onScopeEnd(
        $scope,
        CollectionService.onSelectedViewChanged((view) => view$.setValue(view)),
      );

      // without this right, the filter of a shared view is set only for the user
      const maySetForAll$ = followRight($scope, TavrinStore, CollectionService.getList(), 'createListViews');
      // The hint about a public view needs both conditions. A private view does not show it, even
      // to users with the right.
      const isForAll$ = computed($scope, [view$, maySetForAll$], (view, maySetForAll) => Boolean(view?.isPublic && maySetForAll));

      // The sources are in the order of isFilterOfView's parameters.
      const isSaved$ = computed($scope, [filter$, view$], isFilterOfView);
      const isEmpty$ = computed($scope, [filter$], (filter) => isFilterEmpty(filter.buildFilterCriteria()));

      // Applies the settings to the view and then saves it, in that order, so that the save
      // includes them. Without a view it only logs under the given name. A failed save rejects the
      // returned promise.
      async function change(name: string, settings: Pick<ViewSettings, 'filter' | 'filterId'>) {
        const view = view$.getValue();
        if (!view) {
          console.info(`${name}: View is not set.`);
          return;
        }
        view.extendSettings(settings);
        await view.save();
      }

      // The save row is offered for a filter that is not saved in the view, and for an empty one.
      // An empty filter that is already saved keeps the row, but disabled, since the removal row
      // is hidden for it. A saved filter with terms shows the removal row instead. Only an
      // explicit false in the configuration turns saving off; an unset value leaves it on.
      expose($scope, {
        view$,
        isSaved$,
        isEmpty$,
        isForAll$,
        offersToSave$: computed(
          $scope,
          [isSaved$, isEmpty$],
          (isSaved, isEmpty) => appConfig.get('supportsSavingFiltersInListViews') !== false && (isEmpty || !isSaved),
        ),
        saveFilterInView() {
          const filter = filter$.getValue();
          const tree = filter.buildFilterCriteria();
          // Both settings are passed so that the one not in use is cleared. A filter with id 12
          // gives { filterId: 12, filter: null }, and an unsaved one gives a null id with its
          // tree.
          return change(
            'saveFilterInView',
            Number.isFinite(filter.id)
              ? { filterId: filter.id, filter: null }
              : { filterId: null, filter: isFilterEmpty(tree) ? null : tree },
          );
        },
        clearFilterInView: () => change('clearFilterInView', { filter: null, filterId: null }),
      });
    },
  ),
});
