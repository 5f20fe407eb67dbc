/*
 * Registers a dialog that edits a saved filter in place and decides on closing what becomes of the
 * edits. `former` and `formerRecord` hold the last known stored state, against which `findChanges`
 * compares the filter. The close handler restores, deletes, replaces or saves the filter and
 * usually resolves with the one to use next. While nothing is edited, `followStored` takes over
 * newer values from the page's saved filters and moves the former state along with them.
 */
import { isEmpty, isEqual, pickBy } from 'lodash-es';
import { followRight, hasRight } from '../../binding/followRight';
import { makeToggle } from '../../binding/makeToggle';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { offerLostTexts } from '../../binding/texts/lostTexts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { ListFilter } from '../contracts';
import { addTerm } from './filterEditors.dialogs';
import { observeFilter } from './saveFilterDialog.dialogs';

const reasons = { clone: 'filter-details-dialog-clone', deprecate: 'filter-details-dialog-deprecate' };

/** Edits a saved filter. What has changed is saved however the dialog is closed, if the user may save it. */
lazyModule('tavrin.dialogs').factory(
  'FilterDetailsDialog',
  inject(['ListFilter', 'TavrinUiDialogService', 'tavrinLazyLoad'], (ListFilterClass, TavrinUiDialogService, tavrinLazyLoad) => (given) => {
    const valid = validateParameters(given, {
      list: { type: 'object' },
      elements: { type: 'array' },
      filter: { type: 'object', customCheck: (candidate) => candidate instanceof ListFilterClass },
    });
    const { list, elements } = valid;
    const filter: ListFilter = valid.filter;
    const place = { listId: list.id, workspaceId: list.workspaceId };

    return TavrinUiDialogService.createDialog<ListFilter>({
      listId: list.id,
      templateUrl: '/lazy-modules/tavrin.dialogs/filter-details-dialog',
      resolve: { termEditors: tavrinLazyLoad.load('tavrin.controls.filter') },
      controller: inject(
        [
          '$dialog',
          '$injector',
          '$scope',
          'CollectionService',
          'FilterDialogService',
          'SubscriptionService',
          'TavrinConfirmService',
          'TavrinStore',
        ],
        ($dialog, $injector, $scope, CollectionService, FilterDialogService, SubscriptionService, TavrinConfirmService, TavrinStore) => {
          const isOwner = FilterDialogService.hasOwnerRightsForFilter(filter);
          const { name$ } = observeFilter($scope, filter);
          /** Applied to the filter only when it is saved. Otherwise its row, which contains this dialog, would move to another section. */
          const isPublic$ = ObservableValue(filter.isPublic);

          const isSubscribed$ = ObservableValue<boolean>(false);
          const readSubscription = () => {
            // Without an id there is nothing to ask for, so the switch stays off.
            if (!filter.id) return;
            SubscriptionService.isUserSubscribedToFilter(list.id, filter.id)
              .then(isSubscribed$.setValue)
              // keep the current state of the switch
              .catch((error) => console.info(error));
          };
          readSubscription();
          onScopeEnd($scope, SubscriptionService.onChange(readSubscription));
          const subscription = makeToggle($scope, isSubscribed$, (isOn) =>
            isOn
              ? SubscriptionService.subscribeMeToFilter(list.id, filter.id!)
              : SubscriptionService.unsubscribeMeFromFilter(list.id, filter.id!),
          );

          let clone: ListFilter | undefined;
          expose($scope, {
            list,
            elements,
            filter,
            name$,
            isPublic$,
            isSubscribed$: subscription.isOn$,
            isOwner,
            dialogContainerKey: $dialog.containerKey,
            AddFilterTermDialog: () => tavrinLazyLoad.makeDialog('tavrin.controls.filter', 'AddFilterTermDialog')({ elements }),
            addTerm: (option: Parameters<typeof addTerm>[1]) => addTerm(filter, option),
            togglePublic() {
              if (isOwner) isPublic$.setValue(!isPublic$.getValue());
            },
            toggleSubscription() {
              if (isOwner && filter.id) void subscription.toggle();
            },
            // The clone carries the pending visibility, because `filter.isPublic` keeps its old
            // value until the dialog saves.
            SaveFilterDialog: () =>
              tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'SaveFilterDialog',
              )({ list, elements, filter: Object.assign(filter.clone(), { isPublic: isPublic$.getValue() }) }),
            useClone(saved: ListFilter) {
              // Has to be set before the submit, since the close handler resolves with it.
              clone = saved;
              $dialog.submit(reasons.clone);
            },
            deleteFilter() {
              if (isOwner) $dialog.submit(reasons.deprecate);
            },
          });

          // A clone is needed here because the filter is edited in place; a mere reference would
          // change along with it and no difference could be found.
          let former = filter.clone();
          let formerRecord = former.serializeToJSON();
          // users need no right for their own filters
          const isOwn = filter.userId === $injector.get('AuthenticationService').getCurrentUserId();
          const mayRename$ = isOwn ? ObservableValue(true) : followRight($scope, TavrinStore, place, 'updateListFilters');
          const offerName = () => filter.name !== former.name && offerLostTexts($injector, former.name, filter.name);
          // Reacts only when the right is lost while the dialog is open. A change from true to
          // false offers the new name, and gaining the right does nothing.
          onScopeEnd(
            $scope,
            mayRename$.onChange((may, could) => could && !may && offerName()),
          );
          // Compares by value, key by key, and keeps the current values. If only the name went
          // from "F1" to "Renamed", the result is { name: "Renamed" }; an untouched filter gives
          // an empty object.
          const findChanges = () =>
            pickBy(filter.serializeToJSON(), (value, key) => !isEqual(value, formerRecord[key as keyof typeof formerRecord]));
          // Preventing the default of this event makes the browser ask before it leaves the page.
          const askBeforeLeaving = (event: BeforeUnloadEvent) => !isEmpty(findChanges()) && event.preventDefault();
          addEventListener('beforeunload', askBeforeLeaving);
          onScopeEnd($scope, () => removeEventListener('beforeunload', askBeforeLeaving));
          /** Shows what others change while nothing is edited here. */
          function followStored() {
            const stored = CollectionService.getSavedFilters().find(({ uuid }) => uuid === filter.uuid);
            // The visibility needs its own comparison, because the switch is not yet part of the
            // filter and `findChanges` can't see it.
            const isEdited = !isEmpty(findChanges()) || isPublic$.getValue() !== former.isPublic;
            if (!stored || stored === filter || isEdited || isEqual(stored.serializeToJSON(), formerRecord)) return;
            // The former state has to move too. Otherwise the values taken over from others would
            // count as changes made here and be sent on closing.
            former = stored.clone();
            formerRecord = former.serializeToJSON();
            filter.follow(stored);
            name$.setValue(filter.name);
            isPublic$.setValue(filter.isPublic);
          }
          onScopeEnd($scope, CollectionService.onSavedFiltersChanged(followStored));
          // the filter may have changed while the dialog was loading
          if (!filter.isEdited()) followStored();
          const isStored = () => CollectionService.getSavedFilters().some(({ uuid }) => uuid === filter.uuid);
          // Remembered from the start, so that a filter that was not among the saved ones when the
          // dialog opened is not mistaken for a deleted one.
          const wasStored = isStored();
          // The changes of the latest attempt to save. If { name: "A" } was refused, closing again
          // with the same name asks the user first, while closing with "B" simply tries again.
          let refused: object | undefined;
          // Puts the former values back into the same object instead of returning a clone, so
          // whoever holds this filter sees them as well.
          function restore() {
            Object.assign(filter, { name: former.name, isPublic: former.isPublic });
            filter.setTermTree(former.termTree);
            return filter;
          }
          async function save(): Promise<ListFilter> {
            const changes = findChanges();
            refused = changes;
            // A static filter is not saved. The former visibility decides whether the list right
            // is needed, because `filter.isPublic` already holds the switch's new value when this
            // runs. Without permission the dialog still closes and resolves with the edited
            // filter.
            const maySave =
              !filter.isStatic && ((isOwner && !former.isPublic) || (await hasRight(TavrinStore, place, 'updateListFilters')));
            return maySave ? FilterDialogService.updateFilter(filter, changes, { filterTree: formerRecord.filterTree! }) : filter;
          }

          // if anything fails, the dialog stays open
          $dialog.setCloseHandler(async ({ reasonToClose, resolve, reject }) => {
            if (reasonToClose === $dialog.reasonsToClose.listLost) {
              // Comes before `restore`, which puts the former name back; after that the names
              // would be equal and nothing would be offered.
              offerName();
              restore();
              reject();
              return;
            }
            if (reasonToClose === reasons.clone) {
              // the changes are saved only in the copy
              restore();
              if (clone) resolve(clone);
              return;
            }
            if (reasonToClose === reasons.deprecate) {
              await FilterDialogService.deprecateFilter(filter);
              resolve(FilterDialogService.createDefaultFilter() as ListFilter);
              return;
            }
            // somebody else has deleted the filter
            if (wasStored && !isStored()) {
              offerName();
              const unnamed = FilterDialogService.createDefaultFilter() as ListFilter;
              // Conditions changed here move into the new unsaved filter. If only the name was
              // changed, the default filter stays as it is.
              if (findChanges().filterTree) unnamed.setTermTree(filter.clone().termTree);
              resolve(unnamed);
              return;
            }
            // Written before `findChanges` runs, so that a switched visibility is among the
            // changes.
            filter.isPublic = isPublic$.getValue();
            const changes = findChanges();
            // Empty changes go through `save` as well. On the first close `refused` is undefined
            // and equals no record, so nothing is asked.
            if (isEmpty(changes) || !isEqual(refused, changes)) {
              resolve(await save());
              return;
            }
            // The server has refused these changes before. Saving them again without asking would keep the dialog open forever.
            const answer = await TavrinConfirmService.askToSave();
            // With "stay" neither `resolve` nor `reject` is called, and the edits are kept. An
            // answer other than "stay" and "save" discards them.
            if (answer !== 'stay') resolve(answer === 'save' ? await save() : restore());
          });
        },
      ),
    });
  }),
);
