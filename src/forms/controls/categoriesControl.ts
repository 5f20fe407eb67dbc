import { v4 as createUuid } from 'uuid';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { lazyModule } from '../../framework/modules';
import { categoryColors } from '../../shared/constants/lists';
import type { ListElement, PredefinedCategory } from '../../shared/records';
import { controlController } from '../frame/connectControl';

lazyModule('tavrin.forms').component('tavrinFormViewCategoriesInputControl', {
  templateUrl: '/lazy-modules/tavrin.forms/controls/categories-input',
  controller: controlController(({ scope, control, element, memory, resultEntry$, isVisible$, readList, write, demand }, $injector) => {
    const translate = $injector.get('$translate').instant;
    const TavrinStore = $injector.get('TavrinStore');
    const { makeDialog } = $injector.get('tavrinLazyLoad');
    const element$ = ObservableValue(memory?.updatedElements.get(element.id) ?? element);
    const getCategories = () => element$.getValue().elementData.predefinedCategories ?? [];

    if (readList('categories').length === 0 && Array.isArray(control.defaultValue)) {
      const defaults = control.defaultValue.flatMap(
        (uuid) => getCategories().find((category) => category.uuid === uuid && !category.deprecated_at)?.id ?? [],
      );
      if (defaults.length > 0) write({ categories: element.elementData.multiple === false ? defaults.slice(-1) : defaults });
    }
    const selected$ = computed(scope, [resultEntry$, element$], () =>
      readList<number>('categories').flatMap((id) => getCategories().find((category) => category.id === id) ?? []),
    );

    // A new label changes the field, which most people who fill in a form may not do.
    const { allListsById$ } = $injector.get('WorkspacesAndListsLiveCache');
    const list$ = computed(scope, [allListsById$], (lists) => lists[element.listId]);
    const canCreate$ = followRight(scope, TavrinStore, list$, 'updateListElements');

    /** Saves the label immediately and outside the form's transaction, because only the server can assign its id. */
    async function createOption(): Promise<PredefinedCategory> {
      const name = await $injector.get('TavrinConfirmService').prompt({
        title: translate('ADD_OPTION'),
        inputPlaceholder: translate('CONTROLS.CATEGORIES.NEW_CATEGORY_PLACEHOLDER'),
        okButtonText: translate('BUTTONS.CREATE'),
      });
      if (!name.trim()) return $injector.get('$q').reject();
      const uuid = createUuid();
      const { colorHex } = categoryColors[getCategories().length % categoryColors.length];
      const elementData = { ...element$.getValue().elementData, predefinedCategories: [...getCategories(), { uuid, name, colorHex }] };
      const updated = await TavrinStore.dispatch<ListElement>(
        TavrinStore.element({ listId: element.listId, uuid: element.uuid }).update({ elementData }),
      );
      memory?.updatedElements.set(element.id, updated);
      element$.setValue(updated);
      return getCategories().find((category) => category.uuid === uuid) ?? $injector.get('$q').reject();
    }

    expose(scope, {
      isVisible$,
      names$: computed(scope, [selected$], (selected) => selected.map(({ name }) => name).join(', ')),
      errorMessage$: computed(scope, [resultEntry$], () => demand(readList('categories').length)),
      getSelectionDialog() {
        const common = {
          title: control.title,
          options: getCategories().filter(({ deprecated_at }) => !deprecated_at),
          key: 'uuid',
          displayKey: 'name',
          ...(control.allowCreation && canCreate$.getValue() && { createOption, createButtonText: translate('BUTTONS.CREATE') }),
        };
        const selected = selected$.getValue();
        return control.multiple
          ? makeDialog(
              'tavrin.dialogs',
              'TavrinUiMultiSelectDialog',
            )({ ...common, initialOptions: selected, allowEmptySelection: !control.required, showHeader: true })
          : makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )({ ...common, initialOption: selected[0] ?? null, nullable: !control.required });
      },
      onCategoriesSelected: (result: PredefinedCategory | PredefinedCategory[] | null) =>
        write({ categories: [result ?? []].flat().map(({ id }) => id) }),
    });
  }),
});
