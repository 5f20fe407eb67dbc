/*
 * Sets up the view of tagged entries on top of the shared user view frame. The tag assignments
 * decide which lists are shown, and the tag chosen as a filter decides which entries of them. That
 * tag lives in an injected observable, is mirrored in the URL and is a dependency of the entry
 * list. Recently used lists are kept in the view's settings.
 */
import '/templates/viewModi/tags/user-tags-view.html';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { filterTermModi } from '../../shared/constants/filters';
import type { ViewSettings } from '../../workspaces/contracts';
import { makeOnboarding, rememberRecentLists, showInUrl } from '../userViewShared/addonViews';
import type { EntryListConfig } from '../userViewShared/entryList';
import { distinct, holdUserEntriesRoom, setUpUserView } from '../userViewShared/userViewFrame';

/**
 * Set on the body and not on the view's element, so it has to be removed by hand when the scope
 * ends.
 */
const bodyClass = 'tavrin-is-on-user-tags-view';

interface UserTagsViewSettings extends ViewSettings {
  recentListIds?: number[];
}

/** Shows the entries of all lists that have one of the user's own tags, or a specific one. */
lazyModule('tavrin.viewModi.userTags').controller(
  'UserTagsViewController',
  inject(
    ['$injector', '$scope', 'TavrinUrlService', 'TavrinUserTagsService', 'tavrinUserTagsFilterByTagId$', 'initialView'],
    ($injector, $scope, TavrinUrlService, { tagAssignments$ }, filterByTagId$, view) => {
      const screen = { $injector, $scope };
      const frame = setUpUserView<UserTagsViewSettings>({ ...screen, view: view! });
      holdUserEntriesRoom(screen);
      showInUrl(screen, 'filterByTagId', filterByTagId$);
      document.body.classList.add(bodyClass);
      onScopeEnd($scope, () => document.body.classList.remove(bodyClass));

      // The ids are read through a function at each use, so a list saved a moment ago is already
      // included.
      const recentLists = rememberRecentLists(
        screen,
        () => frame.getSettings().recentListIds,
        (recentListIds) => frame.saveSettings({ recentListIds }),
      );

      // The lists and the terms narrow the entries in two steps: first to lists with a tagged
      // entry, then to the matching entries in them.
      const entryList: EntryListConfig = {
        frame,
        lists$: computed(
          $scope,
          [frame.workspaces$, tagAssignments$],
          (workspaces, assignments) => {
            // An assignment may have an empty tag list, and such an entry must not bring its list
            // into the view. The set makes a list with many tagged entries count once.
            const listIds = new Set(assignments.filter(({ tagIds }) => tagIds.length > 0).map(({ listId }) => listId));
            return workspaces.flatMap(({ lists }) => lists).filter(({ id, isBuilding }) => listIds.has(id) && !isBuilding);
          },
          distinct,
        ),
        // Reads the tag when called, which is why the tag's observable is also listed under
        // dependencies. Without a chosen tag, the negated test for empty matches entries with at
        // least one tag.
        getTerms() {
          const tagId = filterByTagId$.getValue();
          return [
            tagId
              ? { type: 'userTags', modus: filterTermModi.CONTAINS, tagIds: [tagId] }
              : { type: 'userTags', modus: filterTermModi.EMPTY, negated: true },
          ];
        },
        hasEditionTerms: true,
        dependencies: [filterByTagId$],
        addItemControlConfig$: computed($scope, [frame.workspaces$], (workspaces) => ({ ...recentLists, workspaces })),
        placeholder: ['USER_TAGS_VIEW.NO_ENTRIES_YET', 'CLICK_ABOVE_TO_START_ADDING_SOME'],
      };

      expose($scope, {
        filterLogic: frame.filterLogic,
        virtualElements$: frame.virtualElements$,
        entryList,
        onboarding: makeOnboarding(screen, 'userTagsInfoDismissed'),
        helpUrl: TavrinUrlService.getUserTagsHelpUrl(),
      });
    },
  ),
);
