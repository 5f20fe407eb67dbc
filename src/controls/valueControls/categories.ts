import { isEqual } from 'lodash-es';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { PredefinedCategory } from '../../shared/records';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { mergeChanges } from '../../shared/utils/entries/mergeChanges';
import { controlDirective } from './valueControl';

lazyModule('tavrin.controls.values').directive(
  'tavrinUiCategories',
  inject(
    ['$translate', 'connectValueControl', 'ControlService', 'ObservableValue'],
    ($translate, connectValueControl, ControlService, ObservableValue) =>
      controlDirective('/lazy-modules/tavrin.controls.values/tavrin-categories', (place) => {
        const control = connectValueControl(place, {}, { wording: '*', showElementIcon: '!*', showCategorySettingsToggle: '!*' });
        const { listElement$, listEntry$, getStored, save, ControlModi } = control;

        /** In the order of the options; what is no option any more is left out. */
        const selectedCategories$ = computed(control, [listElement$, listEntry$], ({ elementData }) => {
          const ids: number[] = getStored('categories') ?? [];
          return (elementData.predefinedCategories ?? []).filter(({ id }) => ids.includes(id));
        });
        const categories$ = ObservableValue<PredefinedCategory[]>(selectedCategories$.getValue());

        let former = selectedCategories$.getValue();
        // what others choose during an edit joins it: closing the control must not take it back
        selectedCategories$.onChange((present) => {
          const own = categories$.getValue();
          const isOneChosenHere = listElement$.getValue().elementData.multiple === false && !isEqual(former, own);
          if (!isOneChosenHere) categories$.setValue(mergeChanges(former, own, present) as PredefinedCategory[]);
          former = present;
        });

        const reset = () => categories$.setValue(selectedCategories$.getValue());
        control.controlMode$.onChange((mode) => {
          if (mode === ControlModi.EDIT) reset();
          // the browser of some phones draws what has just been shown only when it changes again
          const containers = place.element.find('.tavrin-control-category-read, .tavrin-control-category-edit');
          containers.addClass('tavrin-control-category-safari-flicker-fix');
          requestAnimationFrame(() => containers.removeClass('tavrin-control-category-safari-flicker-fix'));
        });

        expose(control, {
          wording: { noCategoriesSelected: $translate.instant('CONTROLS.CATEGORIES.NO_CATEGORIES_SELECTED'), ...control.wording },
          selectedCategories$,
          categories$,
          reset,
          update() {
            const element = listElement$.getValue();
            const categories = categories$.getValue().flatMap(({ id }) => id ?? []);
            // a field that was empty and stays so has not been touched
            if (categories.length === 0 && !getStored('categories')?.length) return;
            if (ControlService.isControlDirty(element, listEntry$.getValue(), { [entryValueKey(element, 'categories')]: categories }))
              save({ categories });
          },
        });
      }),
  ),
);
