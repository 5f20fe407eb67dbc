import { sortBy } from 'lodash-es';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followResource, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { activityTypes } from '../../shared/constants/activities';
import type { List, ListElement } from '../../shared/records';
import { createDetailsDialog, type DetailsParameters, setUpDetails } from './detailsFrame';
import { followEntry } from './followEntry';

const { NONE, COMMENTS, SYSTEM_MESSAGES } = activityTypes.FILTER;

const makeController = (parameters: DetailsParameters) =>
  inject(
    [
      '$dialog',
      '$element',
      '$injector',
      '$q',
      '$scope',
      'AuthenticationService',
      'CollectionService',
      'ControlService',
      'EntryServiceArrowNavigation',
      'TavrinFileService',
      'TavrinStore',
      'TavrinTitleService',
      'TavrinUrlService',
      'initialListElements',
      'initialListEntry',
      'FieldControls',
      'tavrinIsOnMobile',
      'tavrinLazyLoad',
    ],
    (
      $dialog,
      $element,
      $injector,
      $q,
      $scope,
      AuthenticationService,
      CollectionService,
      ControlService,
      controls,
      TavrinFileService,
      TavrinStore,
      TavrinTitleService,
      TavrinUrlService,
      initialListElements,
      initialListEntry,
      FieldControls,
      isOnMobile,
      tavrinLazyLoad,
    ) => {
      const { list, closeOnStateChange } = parameters;
      const elementcategoryMap = TavrinStore.getEcMap();
      const elementcategories = Object.values(elementcategoryMap);

      /* ------------------------------------------------------------ closing */

      const isControlEdited = () =>
        controls.selectedControl?.data(controls.DATA_SCOPE)?.controlMode$.getValue() === controls.ControlModi.EDIT;

      $dialog.setCloseHandler(({ reasonToClose, isSubmit, resolve, reject }) => {
        if (reasonToClose === $dialog.reasonsToClose.stateChange && !closeOnStateChange) return;
        // Escape discards the input of the control instead of closing the dialog
        if (reasonToClose === $dialog.reasonsToClose.escKeyPress && isControlEdited()) return;
        if (isSubmit) resolve();
        else reject(reasonToClose);
      });

      /* ------------------------------------------------------------ the entry, its list and its fields */

      const { listId, uuid } = initialListEntry;
      const { listEntry$, reload } = followEntry($scope, TavrinStore.entry({ listId, uuid }), initialListEntry);

      const list$ = followResource($scope, TavrinStore.list({ id: list.id }), list as List);

      const chooseElements = (elements: readonly ListElement[]) =>
        sortBy(
          elements.filter(({ elementcategory }) => !elementcategoryMap[elementcategory]?.isStatic),
          'sortOrder',
        );
      ControlService.init(initialListElements);
      const listElements$ = ObservableValue<ListElement[]>(chooseElements(initialListElements));
      onScopeEnd(
        $scope,
        TavrinStore.elements({ listId }).subscribe(
          ({ elements, added }) => {
            listElements$.setValue(chooseElements(elements));
            // reload the entry, so that it has values for the new fields
            if (added?.length) void reload();
          },
          { catchUp: true },
        ),
      );
      const listElementsWithoutPrimary$ = computed($scope, [listElements$], (elements) => elements.filter(({ isPrimary }) => !isPrimary));

      const title = TavrinTitleService.openDetails();
      onScopeEnd(
        $scope,
        ObservableValue.stream([listEntry$, list$], ({ displayString, id }, currentList) => {
          const container = CollectionService.getDisplayStringContainer(displayString, id, {
            list: currentList,
            escapeHtmlAndAngular: false,
          });
          title.setTitle(container.displayString, currentList.name);
        }),
      );
      onScopeEnd($scope, title.close);

      const { shortcuts, ...common } = setUpDetails({
        $injector,
        $scope,
        $element,
        $dialog,
        parameters,
        fieldsTemplate: '/lazy-modules/tavrin.dialogs/entry-details-fields',
        list$,
        listElements$,
        listEntry$,
        activityFilters: [NONE, COMMENTS, SYSTEM_MESSAGES],
      });

      /* ------------------------------------------------------------ files */

      async function uploadFilesForEntry(files: readonly File[]) {
        const entry = listEntry$.getValue();
        if (!list$.getValue() || !entry) return;
        const element = await $injector
          .get('ListElementGenerator')
          .getOrCreateFileElementForList({ list: list$.getValue(), elementcategories });
        await $injector
          .get('TavrinFileUploadService')
          .uploadFilesForEntry({ listId: entry.listId, elementUUID: element.uuid, entryUUID: entry.uuid, files });
      }
      onScopeEnd(
        $scope,
        TavrinFileService.onFilesPasted((files) => {
          if (controls.selectedControl || !shortcuts.hasKeyListenerAccess()) return;
          // the upload service reports failures
          uploadFilesForEntry(files).catch((error) => console.info(error));
        }),
      );

      /* ------------------------------------------------------------ fields of the list */

      const addElementExampleIsDismissed$ = ObservableValue(
        AuthenticationService.isGuest() || AuthenticationService.getUserSettings().addElementExampleInDetailsViewDismissed === true,
      );
      const listElementHandler = {
        addElementExampleIsDismissed$,
        dismissAddElementExample() {
          addElementExampleIsDismissed$.setValue(true);
          void AuthenticationService.updateUserSettings({ addElementExampleInDetailsViewDismissed: true });
        },
        learnMoreAboutElements: () =>
          TavrinUrlService.openInNewTab(TavrinUrlService.getAbsoluteMarketingPath(TavrinUrlService.marketingPageIds.tutorials)),
      };

      expose($scope, {
        ...FieldControls,
        ...common,
        isOnMobile,
        elementcategoryMap,
        elementcategories,
        currentUser: AuthenticationService.currentUser,
        getIconClassNamesForListElement: CollectionService.getIconClassNamesForListElement,
        getIconClassNamesForElementcategory: CollectionService.getIconClassNamesForElementcategory,

        listEntry$: listEntry$.readOnly(),
        list$,
        listElements$,
        listElementsWithoutPrimary$,
        listElementHandler,
        uploadFilesForEntry,
        canConfigureElements$: followRight($scope, TavrinStore, list$, 'updateListElements'),
        ElementSettingsChange: (_event: unknown, element: ListElement) =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'ElementDetailsDialog',
          )({ list: list$.getValue(), elements: listElements$.getValue(), element, entry: listEntry$.getValue() }),
        openElementSettingsAdd: () =>
          tavrinLazyLoad
            .makeDialog(
              'tavrin.dialogs',
              'CreateListElementDialog',
            )({ list: list$.getValue(), elements: listElements$.getValue(), selectableElementcategories: elementcategories })
            .then((dialog) => dialog.open())
            // closed without a new field
            .catch(() => $q.resolve(null)),
      });
    },
  );

/** The entry details: all fields of an entry, its comments and its activity. */
lazyModule('tavrin.dialogs').factory(
  'EntryDetailsDialog',
  inject(
    ['$injector'],
    ($injector) => (options) => createDetailsDialog($injector, options, (parameters) => ({ controller: makeController(parameters) })),
  ),
);
