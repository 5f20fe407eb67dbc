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

/** Finds the views that fit side by side. The others move behind a last tab. The template provides the widths. */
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
      // until the width is known, a last tab would only flash
      available === 0 ? views.length : countFittingTabs(views, available, add + more),
  );
  const visibleViews$ = computed(scope, [views$, limit$], (views, limit) => views.slice(0, limit));

  // the marker moves at once; the page follows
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

/** A click on the tab of the view on screen opens its settings, and the next one closes them. */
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
      // cancelled, or the loader has told of its failure
    }
    isOpen = false;
    settings = undefined;
  };
}
