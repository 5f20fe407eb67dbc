/*
 * Keeps the edited list in the observable `categories$` and hands it to the parent through
 * `onChange` when it is set. Adding, renaming, deleting and dropping build a new array and set it,
 * which also renews the two values derived from it: the visible categories and the resource data
 * by uuid. The binding `initialCategories` is read once, when the controller starts. The parent
 * can use `getResourceData` to give single categories another title or to forbid their removal.
 */
import { partition } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { finishTypingEvent } from '../../shared/constants/finishTypingEvent';
import { categoryColors } from '../../shared/constants/lists';
import type { PredefinedCategory } from '../../shared/records';

/** How to show a category, and whether it can be removed. */
export interface CategoryResourceData {
  displayString: string;
  onClick?: () => unknown;
  deleteButtonTitle: string;
  canBeDeleted: boolean;
}

interface Bindings {
  initialCategories?: PredefinedCategory[];
  onChange: (locals: { categories: PredefinedCategory[] }) => void;
  showColors?: boolean;
  /**
   * Null, like a missing callback, stands for an ordinary category, which gets the default button
   * title and may be deleted.
   */
  getResourceData?: (locals: { category: PredefinedCategory }) => CategoryResourceData | null;
}

const name = 'tavrin-categories-settings-dnd';

/** Edits the categories of a field. They can be typed, pasted, coloured, moved and removed. Every change passes on the whole list. */
lazyModule('tavrin.controls.settings').component('tavrinCategoriesEditor', {
  templateUrl: '/lazy-modules/tavrin.controls.settings/categories_editor',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$scope',
      '$timeout',
      '$translate',
      'tavgularComponentBindings',
      'TavrinConfirmService',
      'TavrinUiColorSelectDialog',
    ],
    ($attrs, $element, $scope, $timeout, $translate, tavgularComponentBindings, TavrinConfirmService, TavrinUiColorSelectDialog) => {
      const {
        initialCategories,
        onChange,
        showColors = true,
        getResourceData,
      } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        initialCategories: '*',
        onChange: '&',
        showColors: '*',
        getResourceData: '?&',
      });
      const categories$ = ObservableValue<PredefinedCategory[]>(initialCategories ?? []);
      const newCategoryName$ = ObservableValue<string>('');
      onScopeEnd(
        $scope,
        categories$.onChange((categories) => onChange({ categories })),
      );

      // Keyed by uuid, so that `deleteCategory` can look up a category without calling the parent
      // again. A missing callback gives null for each category.
      const resourceDataCategoryUUID$ = computed(
        $scope,
        [categories$],
        (categories): Record<string, CategoryResourceData | null> =>
          Object.fromEntries(categories.map((category) => [category.uuid, getResourceData?.({ category }) ?? null])),
      );
      /** Removed categories stay in the list, so that entries still show them. */
      const shownCategories$ = computed($scope, [categories$], (categories) => categories.filter(({ deprecated_at }) => !deprecated_at));

      // Only an explicit false forbids the removal. Null and undefined resources both yield
      // undefined here, which is not false.
      const canCategoryBeDeleted = (resource: CategoryResourceData | null | undefined) => resource?.canBeDeleted !== false;
      // The timeout lets the current digest finish before the focus moves, and its last argument
      // prevents a further digest.
      const focusInput = () => void $timeout(() => $element.find('.tavrin-element-settings-add-category-input').trigger('focus'), 0, false);

      // Colours follow the position in the whole list, removed categories included. With three
      // categories present, two new names take the colours at index 3 and 4, starting again at 0
      // after the last colour. The list is set once after the loop, so pasting many names is one
      // change for the parent.
      function addCategories(names: string[]) {
        const categories = [...categories$.getValue()];
        for (const name of names) {
          const { colorHex } = categoryColors[categories.length % categoryColors.length];
          // There is no `id` yet, and `deleteCategory` relies on that to drop such a category
          // entirely.
          categories.push({ name, uuid: createUuid(), colorHex, deprecated_at: null } as PredefinedCategory);
        }
        categories$.setValue(categories);
      }

      // Returns whether a category was added. Text of spaces only adds nothing and is left in the
      // input.
      function addTypedCategory(): boolean {
        const name = newCategoryName$.getValue().trim();
        if (!name) return false;
        addCategories([name]);
        newCategoryName$.setValue('');
        return true;
      }
      // Text that is still in the input is added too when typing ends this way, but without moving
      // the focus back.
      $scope.$on(finishTypingEvent, addTypedCategory);

      // Replaces the matching category by a changed copy, while the others stay the same objects.
      function modifyCategory(uuid: string, changes: Partial<PredefinedCategory>) {
        categories$.setValue(categories$.getValue().map((category) => (category.uuid === uuid ? { ...category, ...changes } : category)));
      }

      expose($scope, {
        categories$,
        shownCategories$,
        newCategoryName$,
        resourceDataCategoryUUID$,
        showColors,
        canCategoryBeDeleted,
        getTitleForDeleteCategoryButton: (resource: CategoryResourceData | null) =>
          resource?.deleteButtonTitle ?? $translate.instant('CONTROLS.CATEGORIES.REMOVE_BUTTON_TITLE'),

        submitCategory() {
          if (addTypedCategory()) focusInput();
        },
        // A blank input falls back to the former name, and the trimmed result is written back to
        // the input. Typing " Work " for "Work" therefore shows "Work" again and does not touch
        // the list.
        rename({ uuid, name: former }: PredefinedCategory, input: HTMLInputElement) {
          const name = input.value.trim() || former;
          input.value = name;
          if (name !== former) modifyCategory(uuid, { name });
        },
        modifyCategory,
        getColorDialog: () => TavrinUiColorSelectDialog({ colors: categoryColors.map(({ colorHex }) => colorHex) }),

        deleteCategory(category: PredefinedCategory) {
          if (!canCategoryBeDeleted(resourceDataCategoryUUID$.getValue()[category.uuid])) {
            console.log('This label cannot be deleted');
            return;
          }
          // The check is for the type, so that an `id` of 0 counts as stored as well. A stored
          // category is only marked with the time of its removal, one without an `id` leaves the
          // list.
          if (typeof category.id === 'number') modifyCategory(category.uuid, { deprecated_at: new Date().toISOString() });
          else categories$.setValue(categories$.getValue().filter(({ uuid }) => uuid !== category.uuid));
        },

        onPaste(event: ClipboardEvent | JQuery.TriggeredEvent) {
          const { clipboardData } = ((event as JQuery.TriggeredEvent).originalEvent ?? event) as ClipboardEvent;
          const text = clipboardData?.getData('text/plain') ?? '';
          // Empty lines are dropped, so that "a", an empty line and "b" give two names. With fewer
          // than two names the browser pastes the text as usual.
          const names = text.split(/\r?\n/).filter(Boolean);
          if (names.length < 2) return;
          // This has to happen before the dialog is answered, because the browser would otherwise
          // insert the text at once.
          event.preventDefault();
          const count = names.length;
          // Declining appends the lines to the typed text, joined by spaces: "c" and "d" become "c
          // d". The input gets the focus after either answer.
          TavrinConfirmService.confirm({
            title: $translate.instant('DETAILS_VIEW.CHECKLIST.PASTED_MULTIPLE_LINES.TITLE', { count }),
            text: $translate.instant('PASTE_MULTIPLE_CATEGORIES_CONFIRMATION.TEXT'),
            okButtonText: $translate.instant('PASTE_MULTIPLE_CATEGORIES_CONFIRMATION.ADD_CATEGORIES_BUTTON', { count }),
            cancelButtonText: $translate.instant('DETAILS_VIEW.CHECKLIST.PASTED_MULTIPLE_LINES.CONTINUE_EDITING_BUTTON'),
          })
            .then(
              () => addCategories(names),
              () => newCategoryName$.setValue(newCategoryName$.getValue() + names.join(' ')),
            )
            .finally(focusInput);
        },

        dndConfig: {
          name,
          options: { direction: 'vertical', axis: 'y' },
          on: {
            'drop-model': () => {
              // Sorting in place does not notify anyone, so the order has to be set on
              // `categories$`. Removed categories go to the end: if x is removed in A, x, B and B
              // is dragged before A, the result is B, A, x.
              const [, removed] = partition(categories$.getValue(), ({ deprecated_at }) => !deprecated_at);
              // dragging has sorted the visible categories in place
              categories$.setValue([...shownCategories$.getValue(), ...removed]);
            },
          },
        },
      });
    },
  ),
});
