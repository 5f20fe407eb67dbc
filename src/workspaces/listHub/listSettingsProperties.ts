import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { makeToggle } from '../../binding/makeToggle';
import { computed, expose, loadResource } from '../../binding/screen';
import { editRecordText } from '../../binding/texts/recordText';
import type { ListViewMode } from '../../collection/contracts';
import type { Injector } from '../../framework/injectables';
import { viewTypes } from '../../shared/constants/views';
import type { List, View } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';

/** Provides the rows of the list settings that change its properties. */
export function exposeListProperties(
  scope: angular.IScope,
  $injector: Injector,
  list$: ReadOnlyObservableValue<List>,
  canUpdate$: ReadOnlyObservableValue<boolean | undefined>,
) {
  const TavrinStore = $injector.get('TavrinStore');
  const { id: listId, defaultViewModus: initialViewType } = list$.getValue();
  const update = (changes: Partial<List>, formerValues?: Partial<List>) =>
    TavrinStore.dispatch(TavrinStore.list({ id: listId }).update(changes), { formerValues });
  const SelectDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');

  // Offer a view that the edition does not support as long as it is the default.
  const viewModes = $injector
    .get('getTranslatedListViewModes')()
    .filter(({ type, isSupported }) => type === initialViewType || isSupported !== false);
  const selectedDefaultViewMode$ = computed(scope, [list$], (list) => viewModes.find(({ type }) => type === list.defaultViewModus));

  const showFormViewSelection = $injector.get('appConfig').getInContext('ListSettingsDialog.showFormViewSelection');
  const views = TavrinStore.listViews({ listId });
  const views$ = showFormViewSelection ? loadResource(scope, views, () => views.load()).value$ : null;
  const formViews$ = computed(scope, [views$], (all) => all?.filter(({ type, isPublic }) => type === viewTypes.FORM && isPublic) ?? []);
  const selectedFormView$ = computed(
    scope,
    [formViews$, list$],
    (forms, { settings }) => forms.find(({ uuid }) => uuid === settings?.createEntriesUsingFormViewUUID) ?? null,
  );

  const elements = TavrinStore.elements({ listId });
  const elements$ = loadResource(scope, elements, () => elements.load()).value$;
  const showAutoCheckSubentries$ = computed(scope, [list$, elements$], (list, listElements) => {
    if (!listElements) return false;
    const ecMap = TavrinStore.getEcMap();
    const hasSubentries = listElements.some((element) => getElementCategoryName(element, ecMap) === 'Subentries');
    return hasSubentries && Boolean($injector.get('utils').getTaskData({ list, listElements, elementcategories: Object.values(ecMap) }));
  });
  const autoCheckSubentries = makeToggle(
    scope,
    computed(scope, [list$], ({ settings }) => settings?.autoCheckSubentries ?? true),
    (isOn) => update({ settings: { autoCheckSubentries: isOn } }),
  );

  expose(scope, {
    updateListDescription: (description: string, former: string) => update({ description }, { description: former }),
    singular: editRecordText(scope, $injector, list$, 'itemName', (itemName) => update({ itemName })),
    plural: editRecordText(scope, $injector, list$, 'itemNamePlural', (itemNamePlural) => update({ itemNamePlural })),

    selectedDefaultViewMode$,
    ViewModeSelectDialog: () =>
      SelectDialog({
        options: viewModes,
        key: 'type',
        displayKey: 'defaultName',
        getIconClassNamesForOption: ({ iconClassNames }: ListViewMode) => iconClassNames,
        titleTranslateId: 'LIST_SETTINGS_DIALOG.DEFAULT_VIEW.HEADING',
        initialOption: selectedDefaultViewMode$.getValue(),
      }),
    selectDefaultViewModus: (mode: ListViewMode | null) =>
      mode && mode.type !== list$.getValue().defaultViewModus && update({ defaultViewModus: mode.type }),

    showFormViewSelection,
    selectedFormView$,
    SelectFormViewDialog: () =>
      SelectDialog({
        options: formViews$,
        key: 'uuid',
        displayKey: 'name',
        titleTranslateId: 'SELECT_FORM',
        initialOption: selectedFormView$.getValue(),
        nullable: true,
      }),
    setSelectedFormView: (view: View | null) => update({ settings: { createEntriesUsingFormViewUUID: view?.uuid ?? null } }),

    showAutoCheckSubentries$,
    autoCheckSubentries$: autoCheckSubentries.isOn$,
    toggleAutoCheckSubentries: autoCheckSubentries.toggle,
  });
}
