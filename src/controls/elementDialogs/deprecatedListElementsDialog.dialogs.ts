/*
 * Lists the removed fields of a list and lets the user restore them or delete them for good. The
 * list is loaded at the start, again whenever the model reports a change, and after each completed
 * action. Both actions go through run, which admits one at a time and marks the field concerned
 * until the list has been refreshed. Three further observables tell the template about the first
 * load, a failed load and the action in progress.
 */
import { pick } from 'lodash-es';
import { announceWhenSaved } from '../../binding/announceWhenSaved';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListElement } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';

lazyModule('tavrin.dialogs').factory(
  'DeprecatedListElementsDialog',
  inject(['$translate', 'TavrinUiDialogService'], ($translate, TavrinUiDialogService) => (parameters) => {
    // The caller must pass an observable; a plain list is turned away by the custom check.
    const { list$ } = validateParameters(parameters, {
      list$: { type: 'object', customCheck: ObservableValue.isObservable },
    });

    return TavrinUiDialogService.createDialog({
      title: $translate.instant('LIST_SETTINGS_DIALOG.TABS.DEPRECATED_ELEMENTS'),
      templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-deprecated-list-elements-dialog',
      isForm: false,
      controller: inject(
        ['$injector', '$scope', 'CollectionService', 'TavrinConfirmService', 'TavrinStore', 'ToastService'],
        ($injector, $scope, CollectionService, TavrinConfirmService, TavrinStore, ToastService) => {
          // The id is read once, so the dialog stays with this list even if list$ later holds
          // another one.
          const { id: listId } = list$.getValue();
          const model = TavrinStore.elements({ listId });
          const deprecatedListElements$ = ObservableValue<ListElement[]>([]);
          // Starts as true so that the empty array above is not mistaken for a list without
          // removed fields.
          const initialLoadInProgress$ = ObservableValue<boolean>(true);
          /** If true, it is unknown whether there are removed fields. */
          const hasLoadingFailed$ = ObservableValue<boolean>(false);
          /** Only one field is restored or deleted at a time. */
          const listElementUpdateInProgress$ = ObservableValue<ListElement | null>(null);

          // Handles a failed load itself, so callers need no error handling and run does not end
          // in its catch because of it. After a failure the fields loaded earlier stay in place,
          // and the next successful load clears the failure.
          const reload = () =>
            model
              .loadDeprecated()
              .then(
                (elements) => {
                  deprecatedListElements$.setValue(elements);
                  hasLoadingFailed$.setValue(false);
                },
                (error) => {
                  console.error('reloadDeprecatedListElements', error);
                  hasLoadingFailed$.setValue(true);
                },
              )
              .finally(() => initialLoadInProgress$.setValue(false));
          // The first load is started directly, as the subscription below is there for later
          // changes. It ends together with the scope.
          void reload();
          onScopeEnd($scope, model.subscribe(reload));

          // A second call during an action is dropped, not queued. The order is work, then reload,
          // then release: if the field were released before the reload, it could still be listed
          // and acted on again. If the work rejects, the reload is skipped, but the finally block
          // still releases the field, without which no further action could start.
          async function run(element: ListElement, work: () => PromiseLike<unknown>) {
            if (listElementUpdateInProgress$.getValue()) return;
            listElementUpdateInProgress$.setValue(element);
            try {
              await work();
              await reload();
            } catch {
              // cancelled by the user, or reported by the store
            } finally {
              listElementUpdateInProgress$.setValue(null);
            }
          }

          expose($scope, {
            deprecatedListElements$,
            initialLoadInProgress$,
            hasLoadingFailed$,
            listElementUpdateInProgress$,
            getIconClassNamesForListElement: CollectionService.getIconClassNamesForListElement,
            // Like the deletion below, this addresses the field by list and uuid and sends its
            // name along with the action.
            restoreListElement: (element: ListElement) =>
              run(element, () => TavrinStore.dispatch(TavrinStore.element({ listId, uuid: element.uuid }).restore(pick(element, 'name')))),
            deleteListElement: (element: ListElement) =>
              run(element, async () => {
                // A rejected confirmation leaves the function here, so nothing is dispatched, and
                // run swallows the rejection.
                await TavrinConfirmService.confirmDeleteElement(element);
                // Takes the deletion and the success message as two functions, so the message is
                // not created until the helper calls for it. As run awaits this, the field stays
                // marked as busy meanwhile.
                await announceWhenSaved(
                  $injector,
                  () => TavrinStore.dispatch(TavrinStore.element({ listId, uuid: element.uuid }).delete(pick(element, 'name'))),
                  () =>
                    ToastService.create({
                      type: ToastService.SUCCESS,
                      title: $translate.instant('LIST_ELEMENTS.DELETE_TOAST_TITLE'),
                      showOkayButton: true,
                      timeout: 3000,
                    }),
                );
              }),
          });
        },
      ),
    });
  }),
);
