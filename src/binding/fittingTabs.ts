import { reasonsToCloseDialog } from '../shared/constants/dialogs';
import { countFittingTabs } from '../shared/utils/views/fittingTabs';
import type { DialogHandle } from '../ui/contracts';
import type { ReadOnlyObservableValue } from './contracts';
import { ObservableValue } from './observableValue';
import { computed, onScopeEnd } from './screen';

interface Tab {
  uuid: string;
  name: string;
}

/** Returns the views whose tabs fit next to each other. The others are listed in a last tab. The template provides the widths. */
export function makeFittingTabs<View extends Tab>(
  scope: angular.IScope,
  views$: ReadOnlyObservableValue<readonly View[]>,
  selectedView$: ReadOnlyObservableValue<Pick<Tab, 'uuid'> | null | undefined>,
) {
  const availableWidth$ = ObservableValue<number>(0);
  const addViewButtonWidth$ = ObservableValue<number>(0);
  const viewSelectionButtonWidth$ = ObservableValue<number>(0);
  const limit$ = computed(
    scope,
    [views$, availableWidth$, addViewButtonWidth$, viewSelectionButtonWidth$],
    (views, available, add, more) =>
      // show all tabs until the width is known, because the last tab would only flash
      available === 0 ? views.length : countFittingTabs(views, available, add + more),
  );
  const visibleViews$ = computed(scope, [views$, limit$], (views, limit) => views.slice(0, limit));

  // the selection changes immediately, and the page follows
  const optimisticSelectedView$ = ObservableValue<Pick<Tab, 'uuid'> | null>(null);
  onScopeEnd(
    scope,
    selectedView$.stream((view) => view && optimisticSelectedView$.setValue(view)),
  );

  return {
    views$,
    availableWidth$,
    addViewButtonWidth$,
    viewSelectionButtonWidth$,
    visibleViews$,
    invisibleViews$: computed(scope, [views$, limit$], (views, limit) => views.slice(limit)),
    optimisticSelectedView$,
    selectedTabKey$: computed(scope, [optimisticSelectedView$, visibleViews$], (selected, visible) =>
      visible.some(({ uuid }) => uuid === selected?.uuid) ? selected!.uuid : 'hidden',
    ),
  };
}

/** Opens the settings when the user clicks the tab of the current view, and closes them with the next click. */
export function makeSettingsToggle() {
  let isOpen = false;
  let settings: DialogHandle | undefined;
  return async (toggleElement: Element, makeSettings: () => PromiseLike<DialogHandle>) => {
    if (isOpen) return settings?.submit(reasonsToCloseDialog.toggleButtonClicked);
    isOpen = true;
    try {
      settings = await makeSettings();
      await settings.open({ mode: 'dropdown', toggleElement });
    } catch {
      // the user has cancelled, or the loader has already reported its error
    }
    isOpen = false;
    settings = undefined;
  };
}
