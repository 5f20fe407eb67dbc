/*
 * Takes a list page from the resolved route data to a drawn view that follows later changes. A
 * list that is still being built only gets a dialog; for others, a sequence of steps loads the
 * view, elements and filter, checks them, completes the URL and finally compiles the component.
 * The steps share one page object and the loaded content, and each starts only after the former
 * has finished and while the page has not ended. The record in `page.list` may be replaced on the
 * way, so code that runs later reads it from the page and not from the injected value. Whatever is
 * started registers its cleanup with the page.
 */
import { kebabCase } from 'lodash-es';
import { isCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { listViewModi } from '../../shared/constants/views';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { ListElement } from '../../shared/records';
import { ensureListBelongsToEdition, ensureViewIsSupported } from './checks';
import { followEntryState } from './entryState';
import { findInitialFilter } from './initialFilter';
import { type ListPage, type ListPageContent, makeListPage } from './listPage';
import {
  followDay,
  followElements,
  followEntryCounts,
  followLargeChanges,
  followList,
  followRequiredElements,
  followViews,
  reloadOnViewChange,
} from './livePage';
import { completeUrl, publishPage } from './setUp';
import { findViewComponent } from './viewComponents';

/**
 * Views that count the entries themselves. The outline counts those of the open page, and the calendar those with a date in the
 * loaded months.
 */
const viewsThatCount: number[] = [listViewModi.OUTLINE, listViewModi.CALENDAR];

/** Joins the WebSocket rooms of the list. Without the client-wide synchronization, changes are pushed only to clients in these rooms. */
async function followRooms({ list, $injector, hasEnded, onEnd }: ListPage) {
  const TavrinStore = $injector.get('TavrinStore');
  // Only an explicit false leads to the rooms; an unset `offlineFirst` returns here as well.
  if ($injector.get('appConfig').get('offlineFirst') !== false || !$injector.get('AuthenticationService').isAuthenticated()) return;
  await TavrinStore.access({ listId: list.id, workspaceId: list.workspaceId }).load();
  // The page can end while the access is loading. Without this check the rooms would be requested
  // and released again at once, because `onEnd` calls back immediately after the end.
  if (hasEnded()) return;
  // A list with the ID 7 gives `tavrin_room_list_7_activities` and
  // `tavrin_room_list_7_listentries`.
  for (const room of ['activities', 'listentries'].map((content) => `tavrin_room_list_${list.id}_${content}`)) {
    void TavrinStore.requestSocketRoom(room);
    onEnd(() => TavrinStore.releaseSocketRoom(room));
  }
}

/**
 * View and elements load side by side, since neither request needs the other's result. The initial
 * filter depends on both and comes last. A rejection goes to the caller, which reports it.
 */
async function loadContent(page: ListPage): Promise<ListPageContent> {
  const { list, transition, $injector } = page;
  const TavrinStore = $injector.get('TavrinStore');
  const ViewModel = $injector.get('ViewModel');
  $injector
    .get('ListFilterService')
    .initFilterAllElements(page.elementcategories.find(({ name }) => name === 'Textfield') as (typeof page.elementcategories)[number]);

  const parameters = $injector
    .get('appConfig')
    .getInContext('loadPreferredListViewParams', { list, similarViewAllId: transition.params().v ?? undefined });
  const [record, elements] = await Promise.all([
    TavrinStore.listViews({ listId: list.id }).loadPreferred(parameters ?? undefined),
    TavrinStore.elements({ listId: list.id }).load(),
  ]);
  const view = new ViewModel(record);
  return { view, elements, filter: await findInitialFilter(page, view, elements) };
}

/**
 * Tells the user that the page could not be loaded, so that it is not mistaken for an empty one. Rejects with the error, which
 * stops the loading.
 */
async function reportFailedLoad(
  { $injector, hasEnded, onEnd, retryLater }: ListPage,
  error: { code?: string } | undefined,
): Promise<never> {
  // Comes before the session check, so that the retry is set up without waiting for it, and also
  // when no message is shown.
  retryLater();
  // if the session has ended, another dialog tells the user
  const isAnnounced =
    error?.code === TavrinErrorCodes.UNAUTHENTICATED.code && (await $injector.get('AuthenticationService').hasSessionEnded());
  // The end of the page is checked after the await above, as the user may have left during it.
  if (!isAnnounced && !hasEnded()) {
    const message = $injector.get('$translate').instant('LIST_PAGE.LOADING_FAILED');
    const toast = $injector
      .get('ToastService')
      .create({ type: 'error', message, showReloadButton: true, uniqueKey: 'tavrin-list-page--loading-failed' });
    // the next attempt may succeed
    onEnd(() => toast.dismiss());
  }
  throw error;
}

/** Controls the list page: reads the URL, loads and shows the view, and keeps it up to date. */
module('tavrin.collection').controller(
  'ListViewStateResolver',
  inject(
    [
      '$compile',
      '$element',
      '$injector',
      '$scope',
      '$transition$',
      'initialElementcategories',
      'initialList',
      'initialWorkspaceWithLists',
      'AutoSynchronizationLogic',
      'ListImportInProgressDialog',
      'MobileStateTransitionService',
      'TavrinLazyModules',
      'globals',
      'tavrinLazyLoad',
    ],
    (
      $compile,
      $element,
      $injector,
      $scope,
      $transition$,
      initialElementcategories,
      initialList,
      initialWorkspaceWithLists,
      AutoSynchronizationLogic,
      ListImportInProgressDialog,
      MobileStateTransitionService,
      TavrinLazyModules,
      { appType },
      tavrinLazyLoad,
    ) => {
      const page = makeListPage($scope, {
        list: initialList,
        workspace: initialWorkspaceWithLists,
        elementcategories: initialElementcategories,
        transition: $transition$,
        $injector,
      });

      // Used for drawing and for the later test of changed elements, so that both judge by the
      // same criteria.
      const findComponentOf = ({ type: viewType }: ListPageContent['view'], listElements: readonly ListElement[]) =>
        findViewComponent({ viewType, listElements, elementcategories: initialElementcategories, appType });

      // If the view lacks required element categories, the component receives those categories in
      // place of the view and filter. Otherwise a test is handed over that stays true as long as
      // changed elements still satisfy the view.
      function draw({ view, elements: listElements, filter }: ListPageContent) {
        const { component, missingElementcategories } = findComponentOf(view, listElements);
        if (missingElementcategories.length === 0) {
          followRequiredElements(page, (elements) => findComponentOf(view, elements).missingElementcategories.length === 0);
        }
        const values: Record<string, unknown> =
          missingElementcategories.length > 0
            ? { list: page.list, listElements, missingElementcategories }
            : { list: page.list, filter, listElements, view };
        expose($scope, values);

        // Each value is bound under its own name: `listElements` becomes
        // `list-elements="listElements"`. The keys of `values` must therefore match both the names
        // on the scope and the bindings of the component.
        const attributes = Object.keys(values).map((name) => `${kebabCase(name)}="${name}"`);
        const markup = `<${component} ${attributes.join(' ')}></${component}>`;
        $element.append($compile(markup)($scope.$new()));
        return component;
      }

      /** If the view could not be loaded, and the user has chosen "Back". */
      function returnToFormerScreen(error: unknown) {
        if (isCancel(error) && !page.hasEnded()) {
          // The state before the first transition has no name. There is no earlier screen of the
          // application to go back to then, so the index is opened.
          if ($transition$.from().name) window.history.back();
          else $injector.get('$state').go('index');
        }
        // Thrown again so that the remaining steps do not run without the view's module.
        throw error;
      }

      async function run() {
        if (page.list.isBuilding) {
          // The catch turns a rejection into an ordinary value, so that the reason can be compared
          // below however the dialog was closed.
          const reason = await ListImportInProgressDialog({ list: page.list })
            .open()
            .catch((closedBecause) => closedBecause);
          // if the user is navigating elsewhere already, do not interfere
          if (!page.hasEnded() && reason !== reasonsToCloseDialog.stateChange) $injector.get('$state').go('index');
          return;
        }
        // without the rooms the page still works, but is updated less often
        followRooms(page).catch((error) => console.info(error));
        // The call starts the synchronization right away; what it returns is the function that
        // stops it at the end of the page.
        page.onEnd(AutoSynchronizationLogic({ list: page.list }));

        let content: ListPageContent;
        const steps: (() => unknown)[] = [
          async () => {
            // `reportFailedLoad` always rejects, so the later steps run only with `content`
            // assigned.
            content = await loadContent(page).catch((error) => reportFailedLoad(page, error));
          },
          () => ensureListBelongsToEdition(page),
          () => ensureViewIsSupported(page, content.view),
          () => {
            // Views without an entry in this table need no extra module, and the step then does
            // nothing.
            const moduleName = TavrinLazyModules.viewModuleNames[content.view.type];
            return moduleName && tavrinLazyLoad.load(moduleName).catch(returnToFormerScreen);
          },
          () => publishPage(page, content),
          () => completeUrl(page, content),
          () => {
            // The list counts as recent only once the transition has succeeded. This is not
            // awaited, so drawing does not depend on it.
            $transition$.promise
              .then(() => $injector.get('TavrinRecentListsService').setMostRecentList({ list: page.list }))
              .catch(() => {});
            followViews(page);
            followList(page);
            followElements(page);
            followDay(page, $scope);
            if (!viewsThatCount.includes(content.view.type)) followEntryCounts(page);
            followLargeChanges(page);
            // The arguments are evaluated first, so the component is already in the page when the
            // entry state starts to be followed.
            followEntryState(page, content.view, draw(content));
          },
        ];
        // Registered before the first step, so that it is in place while the content is still
        // loading.
        reloadOnViewChange(page);
        for (const step of steps) {
          // the page has been left or reloaded
          if (page.hasEnded()) return;
          // A rejection leaves the loop, skips the remaining steps and is logged by `start`.
          await step();
        }
      }
      const start = () => {
        run().catch((error) => console.error('List view state could no be resolved.', error));
      };
      // Loading starts only when no mobile transition is in progress. The returned function is
      // registered as cleanup, for a page that ends earlier.
      page.onEnd(ObservableValue.whenNot(MobileStateTransitionService.inProgress$, start));
    },
  ),
);
