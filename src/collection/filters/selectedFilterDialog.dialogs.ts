/*
 * Builds the dialog in which the filter of a list is chosen and edited, and keeps it in step with
 * the page behind it. `selectedFilter$` is the centre: a new selection, an edit of the criteria
 * and a change of `currentFilter$` all pass through it, and its listener reports them to
 * `onFilterChanged`. The tab follows the kind of filter, and in turn can replace the filter.
 */
import { noop } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { ListFilter } from '../contracts';

/**
 * Without the optional observables, the dialog works with the fixed `filter` and `listElements`,
 * and with an empty list of saved filters.
 */
const parameters = {
  list: { type: 'object' },
  listElements: { type: 'array' },
  filter: { type: ['object', 'null'] },
  savedFilters$: { type: ['object', 'undefined'] },
  /** Observables with the current filter and fields, since both can change while the dialog is docked. */
  currentFilter$: { type: ['object', 'undefined'] },
  currentElements$: { type: ['object', 'undefined'] },
  onFilterChanged: { type: 'function', default: noop },
  offerToSaveFilter: { type: 'boolean', default: true },
} as const;

const tabs = [
  { id: 'new', translateId: 'FILTERS.NEW' },
  { id: 'saved', translateId: 'FILTERS.SAVED' },
] as const;
const [newTab, savedTab] = tabs;

/** Edits the filter of the page. Changes apply immediately. */
lazyModule('tavrin.dialogs').factory(
  'SelectedFilterDialog',
  inject(['$translate', 'TavrinUiDialogService', 'tavrinLazyLoad'], ($translate, TavrinUiDialogService, tavrinLazyLoad) => (given) => {
    const { list, listElements, filter, savedFilters$, currentFilter$, currentElements$, onFilterChanged, offerToSaveFilter } =
      validateParameters(given, parameters);

    return TavrinUiDialogService.createDialog({
      listId: list.id,
      isForm: false,
      title: $translate.instant('FILTERS.FILTERS_POPUP.TITLE'),
      templateUrl: '/lazy-modules/tavrin.dialogs/selected-filter-dialog',
      resolve: { termEditors: tavrinLazyLoad.load('tavrin.controls.filter') },
      controller: inject(['$dialog', '$scope', 'FilterDialogService'], ($dialog, $scope, FilterDialogService) => {
        const saved$ = savedFilters$ ?? ObservableValue<ListFilter[]>([]);
        // the filter may have been replaced while the dialog was loading
        const initial: ListFilter | null = currentFilter$ ? currentFilter$.getValue() : filter;
        const selectedFilter$ = ObservableValue(initial);
        const tab$ = ObservableValue<(typeof tabs)[number]>(!initial || initial.isStatic ? newTab : savedTab);

        let followed: ListFilter | null = null;
        let stopFollowing = () => {};
        const follow = (next: ListFilter | null) => {
          // After an edit, `selectedFilter$` is set to the same object again, which leads back
          // here. Without this check, each edit would end and renew the subscription that is just
          // being notified.
          if (next === followed) return;
          stopFollowing();
          followed = next;
          stopFollowing = next?.onChange(() => selectedFilter$.setValue(next)) ?? noop;
        };
        follow(selectedFilter$.getValue());

        // `stopFollowing` is wrapped in a function because `follow` replaces it; listed directly,
        // it would release just the first filter.
        const ends = [
          selectedFilter$.onChange((selected) => {
            follow(selected);
            onFilterChanged(selected);
            if (selected && !selected.isStatic) tab$.setValue(savedTab);
          }),
          tab$.onChange((tab) => {
            // Only a saved filter is replaced. With a static filter, or none, opening the new tab
            // changes nothing.
            if (tab === newTab && selectedFilter$.getValue()?.isStatic === false)
              selectedFilter$.setValue(FilterDialogService.createDefaultFilter());
          }),
          saved$.onChange((filters) => {
            // Moving to the new tab also runs the listener above, which drops a saved filter that
            // is still selected.
            if (filters.length === 0) tab$.setValue(newTab);
          }),
          currentFilter$?.onChange((current) => {
            // The page may report back the very filter that this dialog has just passed to it. The
            // comparison ends that loop.
            if (current !== selectedFilter$.getValue()) selectedFilter$.setValue(current);
          }) ?? noop,
          () => stopFollowing(),
        ];
        onScopeEnd($scope, () => {
          for (const end of ends) end();
        });

        expose($scope, {
          list,
          listElements: currentElements$ ?? listElements,
          tabs,
          tab$,
          selectedFilter$,
          savedFilters$: saved$,
          offerToSaveFilter,
          dialogContainerKey: $dialog.containerKey,
        });
      }),
    });
  }),
);
