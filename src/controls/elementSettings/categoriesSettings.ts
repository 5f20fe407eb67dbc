/*
 * Connects the editor of categories with the data of one element. The edited list goes to
 * `elementData.predefinedCategories`, while the default category for new entries lives in
 * `businessData` and in `selectedCategory$`. When a new list is stored, the default is looked up
 * in it again and passed through `select` if it differs, which keeps these places in step.
 * Categories that serve as task stages get their own titles and are protected from removal.
 */
import { isEqual } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { PredefinedCategory } from '../../shared/records';
import type { CategoryResourceData } from './categoriesEditor';
import { settingsDirective } from './settingsEditor';

lazyModule('tavrin.controls.settings').directive(
  'kelbroUiCategoriesSettings',
  inject(
    ['$translate', 'appConfig', 'connectSettingsEditor', 'TavrinAddonService', 'tavrinLazyLoad', 'TavrinStore', 'utils'],
    ($translate, appConfig, connectSettingsEditor, TavrinAddonService, tavrinLazyLoad, TavrinStore, utils) =>
      settingsDirective('/lazy-modules/tavrin.controls.settings/categories_settings', (scope, attributes) => {
        const editor = connectSettingsEditor(scope, attributes);
        const { element, list, elements } = editor;
        const { elementData, businessData } = element;
        editor.addSwitches({ multiple: true, allowInlineCreation: true });

        const taskData =
          list && elements
            ? utils.getTaskData({ list, listElements: elements, elementcategories: Object.values(TavrinStore.getEcMap()) })
            : null;
        // The stages may belong to another element of the list. Then, as without a list or
        // elements, no category here counts as a stage.
        const stages = taskData?.listElement.uuid === element.uuid ? taskData : null;

        /** The stages of tasks have translated names and cannot be removed. */
        function getResourceData({ category }: { category: PredefinedCategory }): CategoryResourceData | null {
          // Compares by uuid, so a renamed stage is still recognised. The null returned for other
          // categories is also what `canCategoryBeDeleted` tests for.
          const stage = (['todo', 'done'] as const).find((name) => stages?.[name]?.uuid === category.uuid);
          if (!stage) return null;
          const isTodo = stage === 'todo';
          return {
            displayString: $translate.instant(
              isTodo ? 'NEW_LIST_TEMPLATE.STAGE_CATEGORIES.TODO' : 'NEW_LIST_TEMPLATE.STAGE_CATEGORIES.DONE',
            ),
            deleteButtonTitle: $translate.instant(
              isTodo ? 'CONTROLS.CATEGORIES.TODO_CATEGORY_REMOVE_BUTTON_TITLE' : 'CONTROLS.CATEGORIES.DONE_CATEGORY_REMOVE_BUTTON_TITLE',
            ),
            canBeDeleted: false,
            onClick: appConfig.get('supportsListAddon.tasks')
              ? () => TavrinAddonService.openSettingsForListAddon(list, TavrinAddonService.getListAddon(list, 'tasks'))
              : undefined,
          };
        }

        // A function rather than a value, because `storeCategories` replaces the array and later
        // calls have to see the new one.
        const getOptions = () => (elementData.predefinedCategories ?? []).filter(({ deprecated_at }) => !deprecated_at);
        // The full object in `categories_sort` wins. Without it, the first category that is not
        // removed and whose uuid is in `categories` is taken, otherwise there is no default.
        const selectedCategory$ = ObservableValue<PredefinedCategory | null>(
          (businessData.categories_sort as PredefinedCategory[] | undefined)?.[0] ??
            getOptions().find(({ uuid }) => (businessData.categories as string[] | undefined)?.includes(uuid)) ??
            null,
        );
        function select(category: PredefinedCategory | null) {
          selectedCategory$.setValue(category);
          // new entries use both values until the server has responded
          businessData.categories = category ? [category.uuid] : [];
          businessData.categories_sort = category ? [category] : [];
        }

        expose(editor, {
          getResourceData,
          // Every resource built above forbids the removal, so having none means that the category
          // can go.
          canCategoryBeDeleted: (category: PredefinedCategory) => getResourceData({ category }) === null,
          storeCategories(categories: PredefinedCategory[]) {
            elementData.predefinedCategories = categories;
            // the default category for new entries may have been renamed or removed
            const former = selectedCategory$.getValue();
            // Reads the list assigned above, so the assignment has to come first. A removed
            // default is not among the options and becomes null.
            const present = getOptions().find(({ uuid }) => uuid === former?.uuid) ?? null;
            // Compares by content: a default renamed from "Old" to "New" is selected again.
            // Without a default both sides are null, and `businessData` stays untouched.
            if (!isEqual(former, present)) select(present);
          },
          defaultCategoryHandler: {
            selectedCategory$,
            getOptions,
            select,
            getDialog: () =>
              tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'TavrinUiSelectDialog',
              )({
                titleTranslateId: 'ELEMENT_SETTINGS.DEFAULT_CATEGORY',
                key: 'uuid',
                displayKey: 'name',
                options: getOptions(),
                initialOption: selectedCategory$.getValue(),
                nullable: true,
              }),
          },
        });
      }),
  ),
);
