/*
 * Registers three tavgular components that edit the trigger of an automation: one for created, one
 * for updated and one for matched entries. Their controllers share one pattern: the trigger step
 * in trigger$ holds the state, the displayed values are computed from it, and edits go back into
 * it through setInputs. The updated and matched variants also follow the elements of the chosen
 * list and clear the inputs that depend on that list when it changes. Their dialog functions
 * return null as long as the list or its elements are not ready.
 */
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { buildConstantExpression } from '../../shared/automations/expressions';
import { buildFilterInput, getFilterOfTrigger, getListIdFromStep, getWatchedElementUUIDs, type Step } from '../../shared/automations/steps';
import type { ListElement } from '../../shared/records';
import { distinct, followElements, setInputs, withoutStaticElements } from '../model/editing';

/**
 * The '=' binding hands over the parent's own observable, so setInputs on trigger$ changes the
 * step that the parent holds. The '$' binding evaluates an expression, so organizationId$ can only
 * be read here.
 */
interface Bindings {
  trigger$: Observable<Step>;
  organizationId$: ReadOnlyObservableValue<number>;
}

/**
 * The names double as input names of the trigger: onFilterChanged writes to the input [side], and
 * getFilterOfTrigger receives the same string.
 */
type Side = 'fromFilter' | 'toFilter';

/**
 * Delay for the texts of the filters, so that a burst of edits to a filter leads to one new text
 * instead of one for each edit.
 */
const FILTER_TEXT_DEBOUNCE = 500;

lazyModule('tavrin.automations')
  .component('tavrinAutomationCreatedEntryTriggerSettings', {
    templateUrl: '/lazy-modules/tavrin.automations/created-entry-trigger-settings',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      const { trigger$, organizationId$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { trigger$: '=', organizationId$: '$' });
      expose($scope, { trigger$, organizationId$ });
    }),
  })

  .component('tavrinAutomationUpdatedEntryTriggerSettings', {
    templateUrl: '/lazy-modules/tavrin.automations/updated-entry-trigger-settings',
    controller: inject(
      ['$attrs', '$injector', '$scope', '$translate', 'CollectionService', 'tavgularComponentBindings', 'tavrinLazyLoad'],
      ($attrs, $injector, $scope, $translate, CollectionService, tavgularComponentBindings, { makeDialog }) => {
        const { trigger$, organizationId$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { trigger$: '=', organizationId$: '$' });
        const listId$ = computed($scope, [trigger$], (step) => getListIdFromStep({ step }));
        const elements$ = computed($scope, [followElements($scope, $injector, listId$)], (all) => withoutStaticElements($injector, all));
        // A missing value means that changes to any element count, while an array names the chosen
        // ones. The title and the subtitle both branch on this.
        const watched$ = computed($scope, [trigger$], getWatchedElementUUIDs);
        // Without a choice this is empty, not the full list, so the dialog then opens with nothing
        // preselected. UUIDs that no longer match an element drop out here, and the subtitle
        // counts them.
        const selected$ = computed($scope, [elements$, watched$], (all, watched) => all.filter(({ uuid }) => watched?.includes(uuid)));
        // The chosen UUIDs belong to elements of the previous list and would match nothing in a
        // new one. The subscription ends together with the scope.
        onScopeEnd(
          $scope,
          listId$.onChange(() => setInputs(trigger$, { elementUUIDs: undefined })),
        );

        // The subtitle keeps its number of entries in step with the title. If three UUIDs are
        // watched and two are found among the elements, it shows two names and 3 - 2 = 1
        // placeholder for an unknown element. If nothing is chosen, it names all elements, and
        // without elements it asks for a list.
        expose($scope, {
          trigger$,
          organizationId$,
          selectedElementsTitle$: computed($scope, [watched$], (watched) =>
            watched
              ? $translate.instant('AUTOMATION_TRIGGER_UPDATED_ENTRY_WATCH_ELEMENTS', { count: watched.length })
              : $translate.instant('AUTOMATION_TRIGGER_UPDATED_ENTRY_WATCH_ALL_ELEMENTS'),
          ),
          selectedElementsSubtitle$: computed($scope, [elements$, watched$, selected$], (all, watched, selected) =>
            all.length
              ? [
                  ...(watched ? selected : all).map(({ name }) => name),
                  ...Array(watched ? watched.length - selected.length : 0).fill(
                    $translate.instant('LIST_ADD_ONS.ICAL_LINK.UNKNOWN_ELEMENT'),
                  ),
                ].join(', ')
              : $translate.instant('AUTOMATION_SELECT_LIST'),
          ),
          // Takes a snapshot of the options and the selection at the time of the call. Null means
          // that there is nothing to choose from, so callers must check the result before they
          // open it.
          getElementsDialog() {
            const options = elements$.getValue();
            if (options.length === 0) return null;
            const makeMultiSelect = makeDialog('tavrin.dialogs', 'TavrinUiMultiSelectDialog');
            return makeMultiSelect({
              key: 'uuid',
              displayKey: 'name',
              titleTranslateId: 'QUOTAS.ELEMENTS',
              options,
              initialOptions: selected$.getValue(),
              allowEmptySelection: true,
              showHeader: true,
              getIconClassNamesForOption: CollectionService.getIconClassNamesForListElement,
            });
          },
          // An empty selection is stored as null and not as an expression with an empty array. An
          // empty array would be truthy in the title and count as a choice of 0 elements.
          setSelectedElements: (elements: ListElement[]) =>
            setInputs(trigger$, { elementUUIDs: elements.length ? buildConstantExpression(elements.map(({ uuid }) => uuid)) : null }),
        });
      },
    ),
  })

  .component('tavrinAutomationMatchedEntryTriggerSettings', {
    templateUrl: '/lazy-modules/tavrin.automations/matched-entry-trigger-settings',
    controller: inject(
      ['$attrs', '$injector', '$scope', '$translate', 'tavgularComponentBindings', 'tavrinLazyLoad', 'WorkspacesAndListsLiveCache'],
      ($attrs, $injector, $scope, $translate, tavgularComponentBindings, { makeDialog }, { listsById$ }) => {
        const { trigger$, organizationId$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { trigger$: '=', organizationId$: '$' });
        const listId$ = computed($scope, [trigger$], (step) => getListIdFromStep({ step }));
        const elements$ = followElements($scope, $injector, listId$);
        // Without a chosen list, 0 serves as the key. The result can be undefined, which
        // getFilterDialog checks. The list is looked up anew at each call.
        const getList = () => listsById$.getValue()[listId$.getValue() ?? 0];
        // Both filters refer to elements of the previous list, so neither can be kept for a new
        // one.
        onScopeEnd(
          $scope,
          listId$.onChange(() => setInputs(trigger$, { fromFilter: undefined, toFilter: undefined })),
        );

        // Add the term for "any field", which otherwise only the list page does. Without it, editing a filter would drop such terms.
        const ListFilterService = $injector.get('ListFilterService');
        const textCategory = Object.values($injector.get('TavrinStore').getEcMap()).find(({ name }) => name === 'Textfield');
        // Skipped if the service already has its filterAllElements, for example because these
        // settings were opened before, or if there is no category of that name.
        if (textCategory && !ListFilterService.filterAllElements) ListFilterService.initFilterAllElements(textCategory);

        // Describes one filter as text. Without a filter or without elements the text is the one
        // for "any", which is also passed as the last argument, for the time before the first
        // result.
        function followText(side: Side) {
          const filterTree$ = distinct($scope, trigger$, (trigger) => getFilterOfTrigger(trigger, side));
          const any = $translate.instant('AUTOMATION_FILTER_ANY');
          return $scope.AsyncComputedObservableValue(
            [ObservableValue.debounce(filterTree$, FILTER_TEXT_DEBOUNCE), elements$],
            (_debounced, elements) => {
              // The debounced value only tells when to compute. The elements can change while it
              // still waits, and its old filter would then be combined with the elements of a new
              // list, so the current filter is read here.
              const filterTree = filterTree$.getValue();
              return filterTree && elements?.length ? $injector.get('stringifyFilterTree')({ filterTree, elements, list: getList() }) : any;
            },
            any,
          );
        }

        expose($scope, {
          trigger$,
          organizationId$,
          fromFilterDisplayString$: followText('fromFilter'),
          toFilterDisplayString$: followText('toFilter'),
          /** The dialog keeps its own filter object. A filter rebuilt from the trigger would lose terms that are not complete yet. */
          getFilterDialog(side: Side) {
            const [list, listElements] = [getList(), elements$.getValue()];
            // The elements can lag behind the list. If list 5 is chosen while the first element
            // still has listId 3, there is no dialog yet. The same goes for elements that are
            // missing or empty.
            if (!list || listElements?.[0]?.listId !== list.id) return null;
            const filterTree = getFilterOfTrigger(trigger$.getValue(), side);
            const stored =
              filterTree &&
              $injector.get('ListFilter').deserializeFromJSON({ filterAsJSON: { listId: list.id, filterTree }, listElements });
            const makeFilterDialog = makeDialog('tavrin.dialogs', 'SelectedFilterDialog');
            // Starts with the filter stored in the trigger, or with a default one for this list if
            // the trigger has none on this side.
            return makeFilterDialog({
              list,
              listElements,
              filter: stored ?? $injector.get('DefaultListFilter')(null, list, listElements),
              offerToSaveFilter: false,
              onFilterChanged(filter) {
                // A call without a filter leaves the trigger alone. A filter whose total is 0 is
                // stored as null instead of as empty criteria.
                if (filter) setInputs(trigger$, { [side]: buildFilterInput(filter.getTotal() ? filter.buildFilterCriteria() : null) });
              },
            });
          },
        });
      },
    ),
  });
