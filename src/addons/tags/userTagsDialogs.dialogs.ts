/*
 * Offers two dialogs: one assigns tags to a list entry and creates new ones, the other picks the
 * tag by which the tags view is filtered. The first sends its changes to TavrinStore and shows
 * what the tags service then publishes, without keeping a list of its own. A newly created tag
 * goes through the same click handler as an existing one. Both dialogs can set the filter in the
 * shared tavrinUserTagsFilterByTagId$.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { isForInputMethod } from '../../binding/utils/focus';
import type { Injectables } from '../../framework/injectables';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { userAddons } from '../../shared/constants/addons';
import type { UserTag } from '../../shared/records';
import { textPlaceIn } from '../../shared/utils/texts/textPlace';
import { hasMultipleTags, pickTagColor, sortTags } from './tagRules';

lazyModule('tavrin.dialogs')
  .factory(
    'UserTagsDialog',
    inject(
      [
        '$state',
        '$translate',
        'AuthenticationService',
        'TavrinAddonService',
        'TavrinStore',
        'TavrinUiDialogService',
        'TavrinUserTagsService',
        'TextDrafts',
        'tavrinUserTagsFilterByTagId$',
      ],
      (
        $state,
        $translate,
        { userSettings$ },
        TavrinAddonService,
        TavrinStore,
        TavrinUiDialogService,
        service,
        TextDrafts,
        filterByTagId$,
      ): Injectables['UserTagsDialog'] =>
        ({ listEntry, showAddonOptionsButton = true, onTagAssigned }) =>
          TavrinUiDialogService.createDialog({
            listId: listEntry.listId,
            title: $translate.instant('USER_ADD_ONS.USER_TAGS.NAME'),
            templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-user-tags-addon-dropdown',
            showHeader: true,
            isForm: false,
            submitOnEnter: false,
            controller: inject(['$scope'], ($scope) => {
              const draftKey = { ...textPlaceIn(listEntry, 'new-tag'), isNew: true };
              // Starts with the draft kept for this entry. Changes go back to TextDrafts, so
              // clearing the field also empties the draft.
              const newName$ = ObservableValue<string>(TextDrafts.get(draftKey)?.text ?? '');
              onScopeEnd(
                $scope,
                newName$.onChange((text) => TextDrafts.set(draftKey, { text })),
              );
              const creatingTagInProgress$ = ObservableValue<boolean>(false);
              // Asks the service at each call. The tags$ exposed below therefore has
              // tagAssignments$ as a source, though its callback takes only the tags; without it a
              // new assignment would not refresh the marks.
              const isAssigned = ({ id }: UserTag) => service.getTagsForListEntry(listEntry).some((tag) => tag.id === id);

              // Toggles the tag: an assigned one is removed, without waiting for the result, and
              // an unassigned one is assigned. onTagAssigned runs only once the assignment has
              // gone through, never after a removal.
              async function onTagClicked(tag: UserTag) {
                // Assignments refer to the entry by its id, so an entry without one cannot be
                // tagged.
                if (!listEntry.id) return;
                const model = TavrinStore.userTagAssignments();
                const assignment = { listId: listEntry.listId, listEntryId: listEntry.id, tagId: tag.id };
                if (isAssigned(tag)) return void TavrinStore.dispatch(model.remove(assignment));
                await TavrinStore.dispatch(model.assign(assignment));
                onTagAssigned?.(tag);
              }

              expose($scope, {
                newName$,
                creatingTagInProgress$,
                showAddonOptionsButton,
                onTagClicked,
                canCreate$: computed($scope, [userSettings$], hasMultipleTags),
                tags$: computed($scope, [service.tags$, service.tagAssignments$], (tags) =>
                  sortTags(tags).map((tag) => ({ ...tag, isAssigned: isAssigned(tag) })),
                ),
                async onNewTagKey(event: KeyboardEvent) {
                  const name = newName$.getValue().trim();
                  if (event.key !== 'Enter' || isForInputMethod(event) || !name) return;
                  // Cleared before the request, so that a second Enter finds no name and does not
                  // create the tag twice.
                  newName$.setValue('');
                  creatingTagInProgress$.setValue(true);
                  try {
                    await onTagClicked(
                      (await TavrinStore.dispatch(TavrinStore.userTags().create({ name, colorHex: pickTagColor() }))) as UserTag,
                    );
                  } catch {
                    // the store has reported the failure
                    if (!newName$.getValue()) newName$.setValue(name);
                  }
                  creatingTagInProgress$.setValue(false);
                },
                openAddonSettings: () =>
                  ignoreCancel(TavrinAddonService.openSettingsForUserAddon(TavrinAddonService.getUserAddon(userAddons.USER_TAGS.id))),
                openUserTagsView(event: Event, filterByTagId: number) {
                  event.stopPropagation();
                  // the view reads the tag from here, and not from its URL
                  filterByTagId$.setValue(filterByTagId);
                  void $state.go('userTags', { filterByTagId });
                },
              });
            }),
          }),
    ),
  )
  .factory(
    'UserTagsFilterDialog',
    inject(
      ['$translate', 'TavrinUiDialogService', 'tavrinUserTagsFilterByTagId$', 'TavrinUserTagsService'],
      ($translate, TavrinUiDialogService, filterByTagId$, { tags$ }) =>
        () =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant(userAddons.USER_TAGS.name),
            templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-user-tags-view-filter-dialog',
            isForm: false,
            controller: inject(['$scope'], ($scope) => {
              // selectedFilterTag$ is null both without a filter and for an id that no tag has: id
              // 4 with tags 3 and 5 gives null.
              expose($scope, {
                filterTags$: computed($scope, [tags$], sortTags),
                selectedFilterTag$: computed($scope, [tags$, filterByTagId$], (tags, tagId) => tags.find(({ id }) => id === tagId) ?? null),
                // Called without a tag, it sets undefined and so removes the filter.
                choose: (tag?: UserTag) => filterByTagId$.setValue(tag?.id),
              });
            }),
          }),
    ),
  );
