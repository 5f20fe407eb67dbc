import { isEqual } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { PredefinedCategory } from '../../shared/records';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { mergeChanges } from '../../shared/utils/entries/mergeChanges';
import { controlDirective } from './valueControl';

interface Bindings {
  /** Replaces texts. */
  wording?: Readonly<Record<string, string>>;
  showElementIcon: boolean;
  showCategorySettingsToggle: boolean;
}

lazyModule('tavrin.controls.values').directive(
  'tavrinUiCategories',
  inject(
    ['$translate', 'CellTexts', 'connectValueControl', 'ControlService'],
    ($translate, CellTexts, connectValueControl, ControlService) =>
      controlDirective('/lazy-modules/tavrin.controls.values/tavrin-categories', (place) => {
        const control = connectValueControl<Bindings>(place, {}, { wording: '*', showElementIcon: '!*', showCategorySettingsToggle: '!*' });
        const { listElement$, listEntry$, getStored, save, ControlModi } = control;

        /** In the order of the field's categories. Excludes those that no longer exist. */
        const selectedCategories$ = computed(control, [listElement$, listEntry$], ({ elementData }) => {
          const ids: number[] = getStored('categories') ?? [];
          return (elementData.predefinedCategories ?? []).filter(({ id }) => ids.includes(id));
        });
        const categories$ = ObservableValue<PredefinedCategory[]>(selectedCategories$.getValue());

        let former = selectedCategories$.getValue();
        // add the categories that others select during an edit, so that closing the control does not remove them
        selectedCategories$.onChange((present) => {
          const own = categories$.getValue();
          const isOneChosenHere = listElement$.getValue().elementData.multiple === false && !isEqual(former, own);
          if (!isOneChosenHere) categories$.setValue(mergeChanges(former, own, present) as PredefinedCategory[]);
          former = present;
        });

        const reset = () => categories$.setValue(selectedCategories$.getValue());
        control.controlMode$.onChange((mode) => {
          if (mode === ControlModi.EDIT) reset();
          // some mobile browsers only draw an element that has just been shown when it changes again
          const containers = place.element.find('.tavrin-control-category-read, .tavrin-control-category-edit');
          containers.addClass('tavrin-control-category-safari-flicker-fix');
          requestAnimationFrame(() => containers.removeClass('tavrin-control-category-safari-flicker-fix'));
        });

        function update() {
          const element = listElement$.getValue();
          const categories = categories$.getValue().flatMap(({ id }) => id ?? []);
          // an empty field that stays empty has not been changed
          if (categories.length === 0 && !getStored('categories')?.length) return;
          if (ControlService.isControlDirty(element, listEntry$.getValue(), { [entryValueKey(element, 'categories')]: categories }))
            void save({ categories });
        }

        expose(control, {
          wording: { noCategoriesSelected: $translate.instant('CONTROLS.CATEGORIES.NO_CATEGORIES_SELECTED'), ...control.wording },
          selectedCategories$,
          categories$,
          /** The tap on "Create" above the keyboard of a phone ends the edit, before the server has responded. */
          addIfLate(category: PredefinedCategory) {
            if (control.controlMode$.getValue() === ControlModi.EDIT) return;
            CellTexts.addName(
              { list: control.list$.getValue(), listElement: listElement$.getValue(), listEntry: listEntry$.getValue() },
              category,
            );
          },
          // Escape keeps what was chosen, as it does for people: a new label has already been added to the field
          update,
          saveSoFar: update,
        });
      }),
  ),
);
