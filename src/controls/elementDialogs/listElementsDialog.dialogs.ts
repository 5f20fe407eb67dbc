/*
 * Shows the fields of a list in a dialog where they can be sorted, edited, made the title or
 * removed. The store's model fills `elements$`, first by loading and then through a subscription,
 * and the grouped values that the template uses are computed from it. Changes are sent to the
 * store or handed to helpers and other dialogs, and come back through the subscription. The rules
 * on removal are checked when an action runs as well as being exposed to the template.
 */
import { partition } from 'lodash-es';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListElement } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { ModelDrop } from '../../ui/contracts';
import { archiveField } from '../archiveField';
import { makeTitle } from '../makeTitle';

lazyModule('tavrin.dialogs').factory(
  'ListElementsDialog',
  inject(['$translate', 'TavrinUiDialogService'], ($translate, TavrinUiDialogService) => (parameters) => {
    const { list$ } = validateParameters(parameters, {
      list$: { type: 'object', customCheck: ObservableValue.isObservable },
    });

    return TavrinUiDialogService.createDialog({
      title: $translate.instant('QUOTAS.ELEMENTS'),
      templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-list-elements-dialog',
      isForm: false,
      controller: inject(
        ['$injector', '$scope', 'CollectionService', 'tavrinLazyLoad', 'TavrinStore', 'utils'],
        ($injector, $scope, CollectionService, tavrinLazyLoad, TavrinStore, utils) => {
          // The ids are read once, so the dialog stays with this list. Later updates of `list$`
          // reach the code that calls `getValue` again, such as the dialogs opened from here.
          const { id: listId, workspaceId } = list$.getValue();
          const ecMap = TavrinStore.getEcMap();
          const model = TavrinStore.elements({ listId });

          const elements$ = ObservableValue<ListElement[]>([]);
          model.load().then(
            (elements) => elements$.setValue(elements),
            (error) => console.error(error),
          );
          // The unsubscribe function goes to `onScopeEnd`, otherwise the model would keep updating
          // a closed dialog.
          onScopeEnd(
            $scope,
            model.subscribe(({ elements }) => elements$.setValue(elements)),
          );

          const groupedListElements$ = computed($scope, [elements$], (elements) => {
            // Timestamps and other static fields are left out. A field whose category is unknown
            // is kept.
            const all = elements.filter(({ elementcategory }) => !ecMap[elementcategory]?.isStatic);
            // `primary` is undefined as long as no title field has been loaded.
            const [[primary], withoutPrimary] = partition(all, ({ isPrimary }) => isPrimary);
            return { all, primary, withoutPrimary };
          });
          // Rows can be dragged when this is exactly true; any other value keeps them in place.
          const canSort$ = followRight($scope, TavrinStore, { listId, workspaceId }, 'updateListElements');

          // Returns the translated text of the first rule that forbids the removal, or null if
          // none does. The title is checked before static fields, and the task category last.
          function reasonNotToDeprecate(element: ListElement): string | null {
            if (element.isPrimary) return $translate.instant('DETAILS_VIEW.CANNOT_DELETE_PRIMARY_ELEMENT');
            if (ecMap[element.elementcategory]?.isStatic) return $translate.instant('DETAILS_VIEW.CANNOT_DELETE_STATIC_ELEMENT');
            const listElements = groupedListElements$.getValue().all;
            // Computed anew on each call, because the answer depends on the current list and its
            // current fields.
            const taskData = utils.getTaskData({ list: list$.getValue(), listElements, elementcategories: Object.values(ecMap) });
            return taskData?.listElement.uuid === element.uuid
              ? $translate.instant('DETAILS_VIEW.CANNOT_DELETE_TASK_CATEGORY_ELEMENT')
              : null;
          }
          const canBeDeprecated = (element: ListElement) => reasonNotToDeprecate(element) === null;

          expose($scope, {
            list$,
            ecMap,
            groupedListElements$,
            withoutPrimary$: computed($scope, [groupedListElements$], ({ withoutPrimary }) => withoutPrimary),
            canSort$,
            getIconClassNamesForListElement: (element?: ListElement) =>
              element ? CollectionService.getIconClassNamesForListElement(element) : '',
            ElementDetailsDialog: (element: ListElement) =>
              tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'ElementDetailsDialog',
              )({ list: list$.getValue(), elements: groupedListElements$.getValue().all, element }),
            NewElementDialog: () =>
              tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'CreateListElementDialog',
              )({ list: list$.getValue(), elements: groupedListElements$.getValue().all }),
            // Receives the observable itself, unlike the two dialogs above, which get the list as
            // it is at the moment of opening.
            DeprecatedListElementsDialog: () => tavrinLazyLoad.makeDialog('tavrin.dialogs', 'DeprecatedListElementsDialog')({ list$ }),

            listElementHandler: {
              reasonNotToDeprecate,
              canBeDeprecated,
              canBePrimary: (element: ListElement) => !element.isPrimary && getElementCategoryName(element, ecMap) === 'Textfield',
              // Repeats the conditions of `canBePrimary`, so that a call for an unsuitable field
              // does nothing even if the template offers it.
              setAsPrimary(element: ListElement) {
                if (element.isPrimary || getElementCategoryName(element, ecMap) !== 'Textfield') return;
                void makeTitle($injector, element);
              },
              // A field that may not be removed is ignored silently; `reasonNotToDeprecate`
              // supplies the explanation.
              deprecate(element: ListElement) {
                if (canBeDeprecated(element)) void archiveField($injector, element);
              },
            },

            listElementsDndConfig: {
              name: 'list-elements-dnd',
              options: { direction: 'vertical', axis: 'y', moves: () => canSort$.getValue() === true },
              on: {
                'drop-model'(_event: unknown, ...values: unknown[]) {
                  // The drop details are the last argument, however many come before them.
                  // `target` is already in its new order, so `targetIndex` points at the moved
                  // field.
                  const { target, targetIndex } = values.at(-1) as ModelDrop<ListElement>;
                  // The anchor is the field just before the new place, or -1 at the top. With the
                  // ids 7, 9, 12 after a drop at index 1, field 9 is sorted behind anchor 7; at
                  // index 0, field 7 gets the anchor -1.
                  const beforeAnchorId = target[targetIndex - 1]?.id ?? -1;
                  void TavrinStore.dispatch(model.sort({ toSortId: target[targetIndex].id, beforeAnchorId }));
                },
              },
            },
          });
        },
      ),
    });
  }),
);
