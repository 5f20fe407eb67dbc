import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ListEntry, UserTag } from '../../shared/records';
import { hasMultipleTags } from './tagRules';

type Bindings = { listEntry$: ReadOnlyObservableValue<ListEntry>; showTagNames: boolean; controlClassNames?: string[] };

const ANIMATION = 'tavrin-user-tags--tag-assigned-animation';
const MAX_WIDTH_OF_NAMES = 150;
const estimateWidth = (tags: readonly UserTag[]) => tags.reduce((sum, { name }) => sum + 8 * name.length + 12, 0);

/** Shows the star of an entry. */
module('tavrin.addons.user').component('tavrinUserTagsControl', {
  templateUrl: '/templates/addons/tavrin-user-tags-control',
  controller: inject(
    [
      '$scope',
      '$attrs',
      '$element',
      'AuthenticationService',
      'tavgularComponentBindings',
      'tavrinIsOnMobile',
      'tavrinLazyLoad',
      'TavrinStore',
      'TavrinUserTagsService',
    ],
    (
      $scope,
      $attrs,
      $element,
      { currentUser$, userSettings$ },
      tavgularComponentBindings,
      isOnMobile,
      { makeDialog },
      TavrinStore,
      service,
    ) => {
      const { listEntry$, showTagNames, controlClassNames } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        listEntry$: '$',
        showTagNames: '!',
        controlClassNames: '?*',
      });
      const assignedTags$ = computed($scope, [listEntry$, service.tags$, service.tagAssignments$], (entry) =>
        service.getTagsForListEntry(entry),
      );

      function onTagAssigned(tag?: UserTag) {
        setTimeout(() => {
          const icons = $element.find(`.tavrin-user-tags-control__tag-icon${tag ? `[tag-id="${tag.id}"]` : ''}`).addClass(ANIMATION);
          setTimeout(() => icons.removeClass(ANIMATION), 350);
        });
      }

      function toggleSingleModeTag({ id: listEntryId, listId }: ListEntry) {
        if (!listEntryId) return;
        const model = TavrinStore.userTagAssignments();
        const assigned = assignedTags$.getValue();
        for (const { id } of assigned) void TavrinStore.dispatch(model.remove({ listId, listEntryId, tagId: id }));
        const primary = service.getSingleModeTag();
        if (assigned.length > 0 || !primary) return;
        onTagAssigned();
        void TavrinStore.dispatch(model.assign({ listId, listEntryId, tagId: primary.id }));
      }

      expose($scope, {
        currentUser$,
        assignedTags$,
        classNames$: computed($scope, [assignedTags$], (tags) => [
          ...(controlClassNames ?? []),
          ...(tags.length === 0 ? ['tavrin-user-tags-control--no-tags-assigned'] : []),
          ...(showTagNames && !isOnMobile && estimateWidth(tags) < MAX_WIDTH_OF_NAMES
            ? ['tavrin-user-tags-control--enough-space-for-tag-names']
            : []),
        ]),
        async onClick(event: JQuery.ClickEvent) {
          // the star may be inside the entry's link
          event.preventDefault();
          const listEntry = listEntry$.getValue();
          if (!hasMultipleTags(userSettings$.getValue())) return toggleSingleModeTag(listEntry);
          const toggleElement = event.currentTarget;
          const dialog = await makeDialog('tavrin.dialogs', 'UserTagsDialog')({ listEntry, onTagAssigned });
          await ignoreCancel(dialog.open({ mode: 'dropdown', toggleElement }));
        },
      });
    },
  ),
});
