import type { Pending } from '../framework/standIns';

export default {
  CollectionService: {
    meanwhile: 'No list page opens.',
    make: () =>
      ({
        ...Object.fromEntries(
          ['setCollectionLoadingTo', 'setList', 'setView', 'setElements', 'setFilter', 'setSavedFilters'].map((name) => [name, () => {}]),
        ),
        ...Object.fromEntries(['onSelectedListChanged', 'onSelectedViewChanged'].map((name) => [name, () => () => {}])),
        getList: () => null,
        getView: () => null,
      }) as any,
  },
  CollectionServiceSelectedEntries: { meanwhile: 'Entries cannot be selected.', make: () => ({ replaceSelectionGlobally() {} }) as any },
  getTranslatedListViewModes: { meanwhile: 'There is one way of showing a list.' },
  listUserConfigFilter: { meanwhile: 'Views show no fields.' },
  listUserConfigWithHiddenFilter: { meanwhile: 'Views show no fields.' },
  ListFilterTermModus: { meanwhile: 'Lists are not filtered.' },
  ListFilterTerm: { meanwhile: 'Lists are not filtered.' },
  ListFilterTermTreeNode: { meanwhile: 'Lists are not filtered.' },
  ListFilter: { meanwhile: 'Lists are not filtered.' },
  ListFilterService: { meanwhile: 'Lists are not filtered.' },
  FilterDialogService: { meanwhile: 'Lists are not filtered.' },
  stringifyFilterTree: { meanwhile: 'Filters are not put into words.' },
  SwitchViewDialog: { meanwhile: 'Views are switched with the tabs.' },
  CreateListViewDialog: { meanwhile: 'No view is created.' },
  ViewSettingsDialog: { meanwhile: 'Views keep their settings.' },
  SelectOrCreateElementDialog: { meanwhile: 'Views keep their fields.' },
  ListImportInProgressDialog: { meanwhile: 'A list that is being filled does not open.' },
  SelectedFilterDialog: { meanwhile: 'Lists are not filtered.' },
  FilterDetailsDialog: { meanwhile: 'Saved filters are not edited.' },
  SaveFilterDialog: { meanwhile: 'Filters are not saved.' },
  SelectPersonDialog: { meanwhile: 'No person can be chosen.' },
  SourceFilterEditDialog: { meanwhile: 'Views over many lists draw from all of them.' },
  VirtualFilterDialog: { meanwhile: 'Views over many lists are not filtered.' },
  UserViewDetailsDialog: { meanwhile: 'The views of a user keep their settings.' },
  UserViewSourceSelectionService: { meanwhile: 'There are no views over many lists.' },
  VirtualElementsService: { meanwhile: 'There are no views over many lists.' },
} satisfies Pending;
