/*
 * Offers the activity filters as tabs and reports the one the user picks. The owner passes in the
 * allowed filters and the current one as observables, and both are turned into tabs by `tabOf`. A
 * click does not move the selection itself: it calls `onFilterSelected`, and the selected tab
 * follows once `filter$` changes.
 */
import type { ReadOnlyObservableValue } from '../binding/contracts';
import { ObservableValue } from '../binding/observableValue';
import { computed, expose, onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import { CODES } from '../shared/records';
import type { TextId } from '../shared/textIds';

const { NONE, COMMENTS, SYSTEM_MESSAGES } = CODES.activityFilters;
const titles: Record<number, TextId> = {
  [NONE]: 'ACTIVITIES.ACTIVITIES',
  [COMMENTS]: 'ACTIVITIES.COMMENTS',
  [SYSTEM_MESSAGES]: 'ACTIVITIES.CHANGES',
};

interface Tab {
  filter: number;
  translateId: TextId;
}
/**
 * Expects one of the three codes in `titles`; another one would give a tab without a text.
 */
const tabOf = (filter: number): Tab => ({ filter, translateId: titles[filter]! });

interface Bindings {
  filters$: ReadOnlyObservableValue<readonly number[] | undefined>;
  filter$: ReadOnlyObservableValue<number>;
  onFilterSelected(locals: { filter: number }): void;
}

/** Lets the user show everything, only comments or only changes, if the organization allows several of these. */
lazyModule('tavrin.dialogs').component('tavrinSelectActivityFilter', {
  template: `<tavrin-ui-tabs tav-if="tabs$.length > 1" tabs="tabs$" selected-tab="selectedTab$" on-tab-selected="onTabSelected(tab)"
    get-key-for-tab="tab.filter" get-title-for-tab="tab.translateId | translate"></tavrin-ui-tabs>`,
  controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
    const { filters$, filter$, onFilterSelected } = tavgularComponentBindings<Bindings>($scope, $attrs, {
      filters$: '$',
      filter$: '$',
      onFilterSelected: '&',
    });
    const selectedTab$ = ObservableValue<Tab>(tabOf(filter$.getValue()));
    onScopeEnd(
      $scope,
      filter$.onChange((filter: number) => {
        // `tabOf` builds a new object on each call, so the filters are compared, not the tabs.
        if (filter !== selectedTab$.getValue().filter) selectedTab$.setValue(tabOf(filter));
      }),
    );
    expose($scope, {
      tabs$: computed($scope, [filters$], (filters: readonly number[] | undefined) => (filters ?? []).map(tabOf)),
      selectedTab$,
      onTabSelected: ({ filter }: Tab) => onFilterSelected({ filter }),
    });
  }),
});
