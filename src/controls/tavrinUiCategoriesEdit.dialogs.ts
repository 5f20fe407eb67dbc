import { unionBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../binding/contracts';
import { followRight } from '../binding/followRight';
import { reportCompletion, takeOnEnter } from '../binding/keys/takeOnEnter';
import { ObservableValue } from '../binding/observableValue';
import { computed, expose, onScopeEnd } from '../binding/screen';
import { isForInputMethod, isUsingKeyboard, isUsingTouch } from '../binding/utils/focus';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import { categoryColors } from '../shared/constants/lists';
import type { List, ListElement, PredefinedCategory } from '../shared/records';
import { findMeant } from '../shared/utils/findMeant';
import { isFoundBy } from '../shared/utils/foldText';
import { wait } from '../shared/utils/wait';

const normalize = (text: string) => text.trim().toLowerCase();

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  element$: ReadOnlyObservableValue<ListElement>;
  selectedCategories$: Observable<PredefinedCategory[]>;
  /** Replaces texts. */
  wording?: Readonly<Record<string, string>>;
  showElementIcon: boolean;
  showCategorySettingsToggle: boolean;
  offerCreation?: boolean;
  /** What the search line contains at first. */
  search?: string;
  /** Called with `category` when one was created here. The edit may have ended in the meantime. */
  onCreated(locals: { category: PredefinedCategory }): void;
}

/** Selects categories of a field, and creates new ones if the user may do so. The host saves the selection. */
lazyModule('tavrin.dialogs').directive(
  'tavrinUiCategoriesEdit',
  inject(
    ['$timeout', '$translate', 'tavgularComponentBindings', 'tavrinIsOnMobile', 'tavrinLazyLoad', 'TavrinStore'],
    ($timeout, $translate, tavgularComponentBindings, isOnMobile, tavrinLazyLoad, TavrinStore) => ({
      restrict: 'EA',
      scope: {},
      templateUrl: '/templates/shared/controls/tavrin-categories-edit',
      controller: inject(['$scope', '$attrs', '$element'], ($scope, $attrs, $element) => {
        const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
          list$: '$',
          element$: '$listElement',
          selectedCategories$: '=',
          wording: '*',
          showElementIcon: '!*',
          showCategorySettingsToggle: '!*',
          offerCreation: '*',
          search: '?*',
          onCreated: '&',
        });
        const { element$, selectedCategories$, offerCreation = true, search = '' } = bindings;

        const query$ = ObservableValue<string>(search);
        /** Whether a category was clicked since the search was typed. Tab then leads to the next field, as it does from a category. */
        const isSearchDone$ = ObservableValue<boolean>(false);
        const debouncedQuery$ = ObservableValue<string>(search);
        // clearing the input shows all categories immediately
        const slowQuery$ = ObservableValue.debounce(query$, 100);
        onScopeEnd(
          $scope,
          slowQuery$.onChange((query) => debouncedQuery$.setValue(query)),
        );
        onScopeEnd(
          $scope,
          query$.onChange((query) => !query && debouncedQuery$.setValue('')),
        );

        /** Removed categories are shown only while they are selected. */
        const availableCategories$ = computed($scope, [element$, selectedCategories$], ({ elementData }, selected) =>
          (elementData.predefinedCategories ?? []).filter(
            ({ uuid, deprecated_at }) => !deprecated_at || selected.some((category) => category.uuid === uuid),
          ),
        );
        const categories$ = computed($scope, [availableCategories$, debouncedQuery$], (categories, query) =>
          categories.filter(({ name }) => isFoundBy(normalize(query), name)),
        );
        const categoryToSelect$ = computed($scope, [availableCategories$, query$], (categories, query) =>
          categories.find(({ name }) => name.toLowerCase() === normalize(query)),
        );
        const selectedCategoriesMap$ = computed($scope, [selectedCategories$], (categories) =>
          Object.fromEntries(categories.map((category) => [category.uuid, category])),
        );

        const canChangeField$ = followRight($scope, TavrinStore, bindings.list$, 'updateListElements');
        const canCreateCategory$ = computed(
          $scope,
          [canChangeField$, element$],
          (canChangeField, { elementData }) => canChangeField && elementData.allowInlineCreation !== false && Boolean(offerCreation),
        );
        const creatingCategory$ = ObservableValue<boolean>(false);

        function choose(category: PredefinedCategory) {
          const isMultiple = element$.getValue().elementData.multiple !== false;
          selectedCategories$.setValue(isMultiple ? unionBy(selectedCategories$.getValue(), [category], 'uuid') : [category]);
          if (!isMultiple && isUsingKeyboard()) reportCompletion();
        }

        /** The next letter begins another search. Until then the categories stay in their places, for the next click. */
        function returnToSearch() {
          const [input] = $element.find('input') as JQuery<HTMLInputElement>;
          // a tap on a category must not open the on-screen keyboard
          if (isUsingTouch()) input.inputMode = 'none';
          input.focus({ preventScroll: true });
          input.select();
          isSearchDone$.setValue(true);
        }
        /** What follows is not for the text of a search that a click has ended. Letters replace it, since it is selected. */
        function endSearch() {
          if (isSearchDone$.getValue()) query$.setValue('');
        }
        function onKey(event: KeyboardEvent) {
          if (/^(?:Enter|Tab|Arrow.*|Home|End)$/.test(event.key) && !isForInputMethod(event)) endSearch();
        }
        // before all that handles these keys
        window.addEventListener('keydown', onKey, true);
        onScopeEnd($scope, () => window.removeEventListener('keydown', onKey, true));
        $element.on('pointerdown', '.tavrin-categories-edit__query', () => {
          endSearch();
          $element.find('input').removeAttr('inputmode');
        });
        // the next search may have the same text
        $element.on('input', () => isSearchDone$.setValue(false));

        function toggleCategory(category: PredefinedCategory) {
          if (!isUsingKeyboard()) {
            if (!isOnMobile) returnToSearch();
          } else if (query$.getValue()) {
            query$.setValue('');
            $element.find('input').trigger('focus');
          }
          const selected = selectedCategories$.getValue();
          if (!selected.some(({ uuid }) => uuid === category.uuid)) return choose(category);
          const isMultiple = element$.getValue().elementData.multiple !== false;
          selectedCategories$.setValue(isMultiple ? selected.filter(({ uuid }) => uuid !== category.uuid) : []);
        }

        /** Disabling the input removes its focus. Restores it, unless the user has moved on. */
        function focusInputAgain() {
          const focus = () => document.activeElement === document.body && $element.find('input').trigger('focus');
          $timeout(focus, 0, false);
        }

        async function createCategory(name: string) {
          const { listId, uuid: elementUuid, elementData } = element$.getValue();
          const categories = elementData.predefinedCategories ?? [];
          const { colorHex } = categoryColors[categories.length % categoryColors.length];
          const created = { uuid: createUuid(), name, colorHex, deprecated_at: null };
          const action = TavrinStore.element({ listId, uuid: elementUuid }).update({
            elementData: { ...elementData, predefinedCategories: [...categories, created] },
          });
          const hadFocus = $element[0].contains(document.activeElement);
          creatingCategory$.setValue(true);
          try {
            const updated = await TavrinStore.dispatch<ListElement>(action);
            // the server assigns the id of a new category
            const category = updated.elementData.predefinedCategories?.find(({ uuid }) => uuid === created.uuid);
            if (category) {
              choose(category);
              bindings.onCreated({ category });
            }
            query$.setValue('');
            return category;
          } catch {
            // the store reports the failure; keep the name, so that the user can try again
            return undefined;
          } finally {
            creatingCategory$.setValue(false);
            if (hadFocus) focusInputAgain();
          }
        }

        async function selectOrCreate(existing: PredefinedCategory | undefined, mayCreate = true) {
          if (existing) {
            choose(existing);
            query$.setValue('');
            return;
          }
          const name = query$.getValue().trim();
          if (mayCreate && canCreateCategory$.getValue() && !creatingCategory$.getValue() && name) await createCategory(name);
        }

        takeOnEnter($element, async (text) => {
          query$.setValue(text);
          const { taken, isNew } = findMeant(availableCategories$.getValue(), text, ({ name }) => name);
          await selectOrCreate(taken, isNew);
          // the input gets the focus again
          await wait();
        });
        /** The down arrow leads to the categories that were found, and not to the button for a new one. */
        $element.on('keydown', 'input', (event) => {
          if (event.key !== 'ArrowDown') return;
          debouncedQuery$.setValue(query$.getValue());
          const [first] = $element.find('.tavrin-category-item');
          if (!first) return;
          event.preventDefault();
          first.focus();
        });

        expose($scope, {
          ...bindings,
          isOnMobile,
          wording: {
            categorySearchPlaceholder: $translate.instant('GLOBAL_SEARCH.SEARCH'),
            categorySearchOrCreatePlaceholder: $translate.instant('SEARCH_OR_CREATE'),
            noCategoriesFound: $translate.instant('CONTROLS.CATEGORIES.NO_CATEGORIES_FOUND'),
            noCategoriesAvailable: $translate.instant('CONTROLS.CATEGORIES.NO_CATEGORIES_AVAILABLE'),
            ...bindings.wording,
          },
          query$,
          isSearchDone$,
          categories$,
          categoryToSelect$,
          selectedCategoriesMap$,
          canCreateCategory$,
          creatingCategory$,
          categoryInputHasFocus$: ObservableValue<boolean>(false),
          /** On phones, the keyboard would cover the categories. */
          focusesInput: !isOnMobile || categories$.getValue().length === 0,
          toggleCategory,
          createOrSelectCategory: () => selectOrCreate(categoryToSelect$.getValue()),

          async openCategoryElementSettings() {
            const list = bindings.list$.getValue();
            const elements = await TavrinStore.elements({ listId: list.id }).load();
            return tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'ElementDetailsDialog',
            )({ list, elements, element: element$.getValue(), onlyShowMinimalElementSettings: true });
          },
        });
      }),
    }),
  ),
);
