/*
 * Joins the search field, its two tabs and the recent queries in one component, and wraps that
 * component in a dialog. The text lives in query$, which the parent supplies; typing and picking a
 * recent query both change it. query$ and hasFocus$ together decide isActive$, where a lost focus
 * counts only after a short wait or the next click. stopWaiting cancels that wait, and has to run
 * before another wait begins, when the focus returns and when the scope ends.
 */
import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { lazyModule } from '../../framework/modules';

/**
 * The namespace lets off() remove this handler without touching other click handlers on the
 * document.
 */
const nextClick = 'click.tavrinGlobalResourceSearch__waitForNextClick';
/** The time in ms for which the results stay visible after the focus is lost, so that they can be clicked. */
const patience = 300;

/**
 * The first tab is the one selected at the start.
 */
const tabs = [
  { searchInArchive: false, title: 'GLOBAL_SEARCH.EVERYWHERE', placeholder: 'GLOBAL_SEARCH.SEARCH_ALL_CONTENT_PLACEHOLDER' },
  { searchInArchive: true, title: 'GLOBAL_SEARCH.ARCHIVE', placeholder: 'GLOBAL_SEARCH.SEARCH_ARCHIVE_CONTENT_PLACEHOLDER' },
];

interface Bindings {
  query$: Observable<string>;
  isActive$?: Observable<boolean>;
  alwaysActive: boolean;
  autofocus: boolean;
}

/** An input that searches lists, workspaces, entries and comments while the user types. */
lazyModule('tavrin.dialogs')
  .component('tavrinGlobalResourceSearch', {
    templateUrl: '/templates/shared/tavrin-global-resource-search',
    controller: inject(
      [
        '$attrs',
        '$element',
        '$rootScope',
        '$scope',
        '$translate',
        'appConfig',
        'GlobalSearchService',
        'RecentGlobalSearchQueriesService',
        'SharedAppLogic',
        'tavgularComponentBindings',
      ],
      (
        $attrs,
        $element,
        $rootScope,
        $scope,
        $translate,
        appConfig,
        GlobalSearchService,
        RecentGlobalSearchQueriesService,
        SharedAppLogic,
        tavgularComponentBindings,
      ) => {
        const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
          query$: '=',
          isActive$: '?=',
          alwaysActive: '!',
          autofocus: '!',
        });
        const { query$, alwaysActive, autofocus } = bindings;
        // Without a binding from the parent a local observable takes its place, so the code below
        // can write to it either way.
        const isActive$ = bindings.isActive$ ?? ObservableValue(false);
        const hasFocus$ = ObservableValue(false);
        // Does nothing until the first blur, so it can be called at any time.
        let stopWaiting = () => {};

        // Starts two ways of leaving, the timer and the next click on the page. Whichever comes
        // first cancels the other through stopWaiting.
        function onBlur() {
          stopWaiting();
          const leave = () => {
            stopWaiting();
            hasFocus$.setValue(false);
            // Timers and jQuery handlers run outside a digest, so one has to be requested for the
            // view to change.
            $scope.$applyAsync();
          };
          const timer = setTimeout(leave, patience);
          const page = jQuery(document);
          // A click bubbles up to the document after the handlers of the clicked result, so the
          // result still reacts before the focus counts as lost.
          page.one(nextClick, leave);
          stopWaiting = () => {
            clearTimeout(timer);
            page.off(nextClick);
          };
        }

        const ends = [
          ObservableValue.stream([query$, hasFocus$], (query, hasFocus) => isActive$.setValue(alwaysActive || Boolean(query) || hasFocus)),
          $rootScope.$on(GlobalSearchService.FOCUS_INPUT_EVENT, () => {
            // If no input is rendered, the event has no effect.
            const [field] = $element.find('input');
            field?.focus();
            (field as HTMLInputElement | undefined)?.select();
          }),
          () => stopWaiting(),
        ];
        // This also cancels a pending blur, which would otherwise fire on a scope that has ended.
        onScopeEnd($scope, () => {
          for (const end of ends) end();
        });

        expose($scope, {
          query$,
          isActive$,
          autofocus,
          tabs,
          selectedTab$: ObservableValue(tabs[0]),
          recentGlobalSearchQueries$: RecentGlobalSearchQueriesService.recentGlobalSearchQueries$,
          onFocus() {
            // Focus that returns within the 300 ms keeps the results open.
            stopWaiting();
            hasFocus$.setValue(true);
          },
          onBlur,
          onEnter() {
            // Enter only records the query, and an empty one is not recorded; the search itself
            // follows query$.
            const value = query$.getValue();
            if (value) void RecentGlobalSearchQueriesService.saveRecentGlobalSearchQuery({ value });
          },
          onRecentSearchQuerySelected: ({ value }: { value: string }) => query$.setValue(value),
          getCreateEntryText: ({ query }: { query: string }) =>
            $translate.instant('CREATE_ENTRY_WITH_NAME', { ...SharedAppLogic.getEntryInterpolateParamsForList(), name: query }),
          async onCreateEntryClicked() {
            // Where the context offers no such dialog, the optional call gives undefined and
            // nothing opens.
            const dialog = await appConfig.getInContext('GlobalAddEntryDialog')?.({ text$: query$.getValue() });
            // the promise is rejected if the user cancels
            dialog?.open().catch(() => {});
          },
        });
      },
    ),
  })

  .factory(
    'GlobalResourceSearchDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, TavrinUiDialogService) => () =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('GLOBAL_SEARCH.SEARCH'),
          isForm: false,
          template: `<tavrin-ui-dialog-content class="tavrin-ui-list-container--gaps-around-rows">
            <tavrin-ui-list><tavrin-global-resource-search query="query$" always-active autofocus></tavrin-global-resource-search></tavrin-ui-list>
          </tavrin-ui-dialog-content>`,
          controller: inject(['$scope'], ($scope) => void expose($scope, { query$: ObservableValue('') })),
        }),
    ),
  );
