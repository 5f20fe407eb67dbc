/*
 * Provides two ways to reach the views of a list: a row of tabs, and a button with the current
 * view's name that opens SwitchViewDialog. For the tabs, the views are streamed for the current
 * list id, sorted, passed through withoutEntries and divided into visible and invisible ones by
 * makeFittingTabs. A click marks its tab at once through optimisticSelectedView$, while goToView
 * does the actual navigation, and the mark is taken back if that fails. The invisible views go to
 * the same dialog that the button opens.
 */
import { last, sortBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { makeFittingTabs, makeSettingsToggle } from '../../binding/fittingTabs';
import { followMissingRight, followRight, followRightInAll } from '../../binding/followRight';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { CODES, type List, type View } from '../../shared/records';
import { maxWidthOfTab } from '../../shared/utils/views/fittingTabs';
import type { DragAndDropConfiguration, ModelDrop } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import { goToView, keepsEntry } from './openView';
import { withoutEntries } from './withoutEntries';

/**
 * Both components in these lines take the same two bindings.
 */
interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  selectedView$: ReadOnlyObservableValue<ViewModel | null>;
}

/**
 * Returns an array with the list, so that the template is rendered again for another list. Permissions and docked dialogs belong to
 * one list.
 */
const asRows = (list: List | null) => (list ? [list] : []);

/** Tabs for the views of a list: the user's own views, then the shared ones, then a menu for those that do not fit. */
module('tavrin.viewModi').component('tavrinListViewTabs', {
  templateUrl: '/templates/viewModi/tavrin-list-view-tabs',
  controller: inject(
    [
      '$attrs',
      '$rootScope',
      '$scope',
      'CollectionService',
      'TavrinGlobalEventService',
      'TavrinStore',
      'TavrinUrlService',
      'tavgularComponentBindings',
      'tavrinLazyLoad',
      'utils',
    ],
    (
      $attrs,
      $rootScope,
      $scope,
      CollectionService,
      TavrinGlobalEventService,
      TavrinStore,
      TavrinUrlService,
      tavgularComponentBindings,
      { makeDialog },
      utils,
    ) => {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, { list$: '<', selectedView$: '<' });
      const list$ = bindings.list$;
      const selectedView$ = bindings.selectedView$;

      const listId$ = computed($scope, [list$], (list) => list?.id);
      // Follows the views of whichever list is current. One subscription watches the list id, and
      // an inner one, replaced for each id, watches that list's views.
      const allViews$ = $scope.setupObservableValue<View[]>((observable) => {
        let stopStream = () => {};
        const stop = listId$.stream((listId) => {
          // The old stream must end before the tabs are emptied, or a late delivery could show
          // views of the previous list under the new one.
          stopStream();
          observable.setValue([]);
          // Without a list the id is undefined, and the tabs stay empty.
          if (!Number.isFinite(listId)) return;
          // False sorts before true, so private views come first whatever their sortOrder. A
          // private view with sortOrder 5 precedes a public one with sortOrder 1. Views with equal
          // sortOrder are ordered by name.
          stopStream = TavrinStore.listViews({ listId }).stream((views) =>
            observable.setValue(sortBy(views, ({ isPublic }) => isPublic, 'sortOrder', 'name')),
          );
        });
        // The second entry is wrapped in a function because stopStream is reassigned for each
        // list. Passing the variable itself would hand over the function it holds at this moment.
        return [stop, () => stopStream()];
      });

      const views$ = computed($scope, [allViews$, followMissingRight($scope, TavrinStore, list$, 'getListEntries')], withoutEntries);
      const mayReorder$ = followRight($scope, TavrinStore, list$, 'reorderListViews');

      const toggleSettings = makeSettingsToggle();
      const tabs = makeFittingTabs($scope, views$, selectedView$);
      const { visibleViews$, invisibleViews$, optimisticSelectedView$ } = tabs;
      const visiblePrivateViews$ = computed($scope, [visibleViews$], (views) => views.filter(({ isPublic }) => !isPublic));
      const visiblePublicViews$ = computed($scope, [visibleViews$], (views) => views.filter(({ isPublic }) => isPublic));

      // Public tabs come after private ones, so the last public tab is the last one in the row,
      // and a private one counts only if no public tab is visible. With the tabs P1, S1, S2, of
      // which P1 is private, the result is the uuid of S2. The dialog for the remaining views uses
      // it as the anchor for a drop at its top.
      const lastVisibleUuid$ = computed(
        $scope,
        [visiblePublicViews$, visiblePrivateViews$],
        (publicViews, privateViews) => (last(publicViews) ?? last(privateViews))?.uuid ?? null,
      );

      function switchToView(view: View) {
        const { uuid } = view;
        if (uuid === selectedView$.getValue()?.uuid) return;
        // Marks the tab before the navigation has finished. The view is looked up in views$, so a
        // uuid that is no longer there marks none.
        optimisticSelectedView$.setValue(views$.getValue().find((other) => other.uuid === uuid) ?? null);
        // Resets the mark only if it still belongs to this attempt. If the user has clicked
        // another tab in the meantime, the late failure of the first one must not undo the newer
        // mark.
        goToView(TavrinUrlService, selectedView$.getValue(), view).catch(() => {
          // the user has stayed to finish a text
          if (optimisticSelectedView$.getValue()?.uuid === uuid) optimisticSelectedView$.setValue(selectedView$.getValue());
        });
      }

      // Returns true if the event was meant for a new tab and has been handled. The caller must
      // then stop, or the view would also open in the current tab.
      function openInNewTab(event: JQuery.TriggeredEvent, view: View) {
        const { shortId: viewShortId } = view;
        if (!TavrinGlobalEventService.didUserIntentToOpenContentInANewTab(event)) return false;
        event.preventDefault();
        // Uses the address of the entry if the switch would keep the entry open, so that the new
        // tab shows the same as a normal click.
        TavrinUrlService.openInNewTab(
          keepsEntry(TavrinUrlService, selectedView$.getValue(), view)
            ? TavrinUrlService.getEntryHref({ viewShortId })
            : TavrinUrlService.getViewHref({ viewShortId }),
        );
        return true;
      }

      // The two sections differ in the name of their drag-and-drop group and share all other
      // settings.
      const dragging = (group: 'private' | 'public'): DragAndDropConfiguration => ({
        name: `tavrin-list-${group}-view-tabs-dnd`,
        options: {
          axis: 'x',
          direction: 'horizontal',
          animationDuration: 200,
          mirrorContainer: document.body,
          moves: () => mayReorder$.getValue(),
        },
        inProgressClass: 'tavrin-list-view-tabs-dnd-in-progress',
        on: {
          'drop-model': (_event, _item, _target, _source, { target, targetIndex }: ModelDrop<View>) => {
            // The array already has the new order. For a, c, b with targetIndex 1, the view to
            // sort is c and its anchor is a. At index 0 the anchor is null, as no tab precedes it.
            const { listId, uuid: toSortUuid } = target[targetIndex];
            const beforeAnchorUuid = target[targetIndex - 1]?.uuid ?? null;
            // the action queue reports failures, and the stream restores the stored order
            TavrinStore.dispatch(TavrinStore.listViews({ listId: listId as number }).reorder({ toSortUuid, beforeAnchorUuid })).catch(
              () => {},
            );
          },
        },
      });

      expose($scope, {
        list$,
        lists$: computed($scope, [list$], asRows),
        ...tabs,
        visiblePrivateViews$,
        visiblePublicViews$,
        mayChangeForms$: followRightInAll($scope, TavrinStore, list$, 'createListViews'),
        formType: CODES.viewTypes.FORM,
        maxWidthPerTab: `${maxWidthOfTab}px`,
        privateDragging: dragging('private'),
        publicDragging: dragging('public'),
        getIconClassNamesForViewType: utils.getIconClassNamesForViewType,
        switchToView,
        openInNewTab,

        // A click is tried in a fixed order: open a new tab, retry a view that failed to load,
        // switch to the view, and finally open or close the settings of the current one.
        onViewClicked(event: JQuery.TriggeredEvent, view: View) {
          if (openInNewTab(event, view)) return;
          const isSelected = view.id === selectedView$.getValue()?.id;
          // A listener on the root scope can claim the click by calling preventDefault on this
          // event. Then neither a switch nor the settings follow.
          if (isSelected && $rootScope.$emit('tavrin-retry-failed-view').defaultPrevented) return;
          const activeView = CollectionService.getView();
          // The selected tab and the view that the page really uses can differ. The settings below
          // receive activeView, so they may open only if it exists and belongs to the clicked tab.
          if (!isSelected || view.id !== activeView?.id) {
            switchToView(view);
            return;
          }
          void toggleSettings(event.currentTarget, () =>
            makeDialog('tavrin.dialogs', 'ViewSettingsDialog')({ view: activeView, list: list$.getValue() }),
          );
        },

        // Passing views$ limits the dialog to the views without a visible tab and also hides its
        // button for creating views.
        getSwitchViewDialog: () =>
          makeDialog(
            'tavrin.dialogs',
            'SwitchViewDialog',
          )({
            list$,
            views$: invisibleViews$,
            defaultBeforeAnchorUuid$: lastVisibleUuid$,
          }),
        getCreateListViewDialog: () => makeDialog('tavrin.dialogs', 'CreateListViewDialog')({ list: list$.getValue() }),
      });
    },
  ),
});

/** Shows the name of the current view where there is no room for tabs. */
module('tavrin.viewModi').component('tavrinListViewSelectionToggle', {
  template: `<button type="button" class="tavrin-ui-text-button tavrin-list-view-selection-toggle" translate-attr="::{ title: 'CHOOSE_VIEW_DROPDOWN.VIEWS' }"
      tav-repeat="shownList$ in lists$ track by shownList$.id" data-onboarding-anchor-id="tavrin-navigation-bar:list-views"
      tavrin-ui-dialog-toggle="SwitchViewDialog({ list$: list$ })" mode="dropdown"
      preferred-dropdown-position-x="left" dockable-as="listViews" preferred-dock-mode="innerRight">
      <i tav-class="selectedView$.iconClassNames"></i><span class="tavrin-one-line-ellipsis" tav-bind="selectedView$.name"></span>
      <i class="tvi tvi-arrow-open"></i>
    </button>`,
  controller: inject(
    ['$attrs', '$scope', 'tavgularComponentBindings', 'tavrinLazyLoad'],
    ($attrs, $scope, tavgularComponentBindings, tavrinLazyLoad) => {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, { list$: '<', selectedView$: '<' });
      // SwitchViewDialog is exposed as a factory that the template calls with list$ alone. Without
      // views$, the dialog loads all views of the list from the store.
      expose($scope, {
        ...bindings,
        lists$: computed($scope, [bindings.list$], asRows),
        SwitchViewDialog: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'SwitchViewDialog'),
      });
    },
  ),
});
