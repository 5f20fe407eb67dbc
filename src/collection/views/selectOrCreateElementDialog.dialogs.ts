/*
 * Builds a dialog that resolves to a field of a list, either an existing one of the allowed types
 * or one created on the spot. The candidates are split into the list's own and static fields and
 * shown as sections. Both choosing and creating end in a submit, and the close handler tells them
 * apart by the reason passed along. Only then does it resolve with the selection or start the
 * creation.
 */
import { partition } from 'lodash-es';
import { followRight } from '../../binding/followRight';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListElement } from '../../shared/records';

/**
 * The reason given to submit when the user asks for a new field; the close handler compares
 * against it.
 */
const createCustomElement = 'create-custom-element';

/** Selects a field of the allowed types for a setting of a view, or creates one. */
lazyModule('tavrin.dialogs').factory(
  'SelectOrCreateElementDialog',
  inject(
    ['$translate', 'CollectionService', 'TavrinStore', 'TavrinUiDialogService', 'appConfig', 'tavrinLazyLoad'],
    ($translate, CollectionService, TavrinStore, TavrinUiDialogService, appConfig, tavrinLazyLoad) => (parameters) => {
      const { list, elements, validElementcategories, selectedElementUUID, dialogTitleTranslateId, dialogTitle } = parameters;
      const nullable = parameters.nullable === true;
      // Returns undefined for a field of a type that is not allowed, so it serves both as the
      // filter for the candidates and as the lookup for isStatic.
      const categoryOf = ({ elementcategory }: Pick<ListElement, 'elementcategory'>) =>
        validElementcategories.find(({ id }) => id === elementcategory);
      const candidates = elements.filter(categoryOf) as ListElement[];
      const [staticElements, ownElements] = partition(candidates, (element) => categoryOf(element)?.isStatic);

      // A selected field that is missing or of another type counts as no selection. That is
      // expected only if the dialog is nullable, hence the warning.
      const initialElement = candidates.find(({ uuid }) => uuid === selectedElementUUID) ?? null;
      if (!initialElement && !nullable) console.warn('Could not find the initial element and the dialog was not set to nullable');

      async function openCreateElementDialog() {
        const dialog = await tavrinLazyLoad.makeDialog(
          'tavrin.dialogs',
          'CreateListElementDialog',
        )({
          list,
          elements: elements as readonly ListElement[],
          selectableElementcategories: validElementcategories,
          initialElementcategoryName: validElementcategories[0]?.name,
        });
        return dialog.open();
      }
      // A caller can supply its own way to create a field. It must return a promise of the field,
      // as the close handler passes its result on to resolve.
      const { createElement = openCreateElementDialog } = parameters;

      return TavrinUiDialogService.createDialog<ListElement | null>({
        listId: list.id,
        title: dialogTitleTranslateId ? $translate.instant(dialogTitleTranslateId) : dialogTitle,
        templateUrl: '/templates/viewModi/select-or-create-element-dialog',
        controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
          const selectedElement$ = ObservableValue<ListElement | null>(initialElement);
          // Creation is offered unless the caller passes false, and only if the app's
          // configuration supports it. The user's right to create fields is followed separately
          // below.
          const offersCreation = parameters.showCreateElementOption !== false && appConfig.get('supportsCreatingCustomElements');

          $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
            if (isCancel) reject();
            else if (reasonToClose !== createCustomElement) resolve(selectedElement$.getValue());
            // If the creation is cancelled or fails, the selection stays open.
            else await ignoreCancel(createElement().then(resolve));
          });

          expose($scope, {
            nullable,
            nullableText: $translate.instant(parameters.nullableTranslateId ?? 'NO_SELECTION'),
            createText: $translate.instant(parameters.createElementTranslateId ?? 'STORE.ACTIONS.CREATE_LIST_ELEMENT'),
            isEmpty: candidates.length === 0 && !nullable,
            sections$: ObservableValue(
              [
                { id: 'own', elements: ownElements },
                { id: 'static', elements: staticElements },
              ].filter((section) => section.elements.length > 0),
            ),
            selectedElement$,
            canCreateElement$: offersCreation ? followRight($scope, TavrinStore, list, 'createListElements') : ObservableValue(false),
            getIconClassNames: CollectionService.getIconClassNamesForListElement,
            select(element: ListElement | null) {
              // The selection must be set before the submit, because the close handler reads it to
              // resolve the dialog.
              selectedElement$.setValue(element);
              $dialog.submit();
            },
            create: () => $dialog.submit(createCustomElement),
          });
        }),
      });
    },
  ),
);
