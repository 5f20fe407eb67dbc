/*
 * Provides helpers for declaring states: resolves to reuse, and the template and controller names
 * of the user views. The provider at the end offers several of them to AngularJS configuration
 * code, while other modules can import the exported ones directly. A resolve that rejects, such as
 * `forbidIfGuest` for a guest, keeps its state from being entered.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { TavrinControlsShared } from '../../shared/constants';
import type { ViewType } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { AuthenticationService, RouterServiceProvider } from '../contracts';
import { makeEntrySubState } from './entrySubState';
import { getOrLoadTemplate } from './screens';

const { userViewModi } = TavrinControlsShared;

/** Maps view types to the folder and name of their screen. */
const userViews: Record<number, readonly [folder: string, screen: string]> = {
  [userViewModi.USER_CALENDAR]: ['calendar', 'UserCalendarView'],
  [userViewModi.USER_TAGS]: ['tags', 'UserTagsView'],
  [userViewModi.USER_ASSIGNMENTS]: ['userAssignments', 'UserAssignmentsView'],
  [userViewModi.USER_TODAY]: ['userToday', 'UserTodayView'],
  [userViewModi.USER_AGENDA]: ['userAgenda', 'UserAgendaView'],
  [userViewModi.USER_DONE]: ['userDone', 'UserDoneView'],
  [userViewModi.USER_ALL]: ['userAll', 'UserAllView'],
  [userViewModi.USER_KANBAN]: ['userKanban', 'UserKanbanView'],
  [userViewModi.USER_RESOURCE_PLANNING]: ['userResourcePlanning', 'UserResourcePlanningView'],
  [userViewModi.USER_GROUPED_BAR_CHART]: ['userGroupedBarChart', 'UserGroupedBarChartView'],
  [userViewModi.USER_GROUPED_PIE_CHART]: ['userGroupedPieChart', 'UserGroupedPieChartView'],
  [userViewModi.USER_FILES]: ['userFiles', 'UserFilesView'],
  [userViewModi.USER_WIDGETS]: ['userWidgets', 'UserWidgetsView'],
};

/**
 * The lookbehind needs a character before the capital, so the first letter gets no dash:
 * "UserCalendarView" becomes "user-calendar-view".
 */
const dashed = (name: string) => name.replace(/(?<=.)[A-Z]/g, (letter) => `-${letter}`).toLowerCase();

/**
 * Joins folder and dashed screen name, for example
 * `/templates/viewModi/calendar/user-calendar-view`. Templates must follow this naming to be
 * found.
 */
export const getTemplateUrlForUserViewType = (viewType: ViewType): string | null => {
  // `Object.hasOwn` keeps inherited keys such as "toString" from counting as view types. Unknown
  // types give `false` here and `null` below.
  const view = Object.hasOwn(userViews, viewType) && userViews[viewType];
  return view ? `/templates/viewModi/${view[0]}/${dashed(view[1])}` : null;
};

/**
 * Uses the same table as the template URL, so both return `null` for the same types. The screen
 * name stays undashed here: "UserCalendarViewController".
 */
export const getControllerNameForUserViewType = (viewType: ViewType): string | null =>
  Object.hasOwn(userViews, viewType) ? `${userViews[viewType][1]}Controller` : null;

/** Resolves for states to reuse: `resolve: { ...resolvePartials.forbidIfGuest }`. */
export const resolvePartials = {
  forbidIfGuest: {
    forbidIfGuest: inject(['$q', 'TavrinErrorCodes', 'authenticatedUser'], ($q, TavrinErrorCodes, authenticatedUser) =>
      authenticatedUser ? false : $q.reject(TavrinErrorCodes.UNAUTHENTICATED),
    ),
  },
  setTitle: {
    setTitle: inject(['TavrinTitleService'], (TavrinTitleService) => TavrinTitleService.setTitle()),
  },
  notAvailableOffline: {
    notAvailableOffline: inject(['$q', 'TavrinErrorCodes', 'TavrinStore'], ($q, TavrinErrorCodes, TavrinStore) => {
      if (TavrinStore.isOnline()) return undefined;
      // Not awaited: this transition is rejected in any case, so the outcome of the check can only
      // matter to a later attempt.
      void TavrinStore.checkConnection();
      return $q.reject(TavrinErrorCodes.NOT_AVAILABLE_OFFLINE);
    }),
  },
};

/** A new device receives the rights of the user only after the sign-in. Visitors never get any. */
export async function whenRightsAreKnown({ requestCurrentUser, whenInitialUserResourceSyncDone }: AuthenticationService): Promise<void> {
  // Covers both waits, so a failure of either one still fulfils the returned promise, and callers
  // cannot tell it from success.
  try {
    // Without a user, the sync is not awaited. `requestCurrentUser` is called detached from its
    // service, so it must not depend on `this`.
    if (await requestCurrentUser()) await whenInitialUserResourceSyncDone;
  } catch {
    // without a connection, the stored rights apply
  }
}

/** For states that only show a dialog: the default page title, and the text with this id in the navigation bar. */
export const titled = (textId: TextId) => ({
  ...resolvePartials.setTitle,
  navigationParams: inject(['$translate', 'NavigationBarParameterService', 'translateReady'], ($translate, NavigationBarParameterService) =>
    NavigationBarParameterService.setParams({ title: $translate.instant(textId) }),
  ),
});

// AngularJS creates providers with `new`
function makeProvider() {
  // An object returned from a function called with `new` replaces the new instance, so this
  // literal becomes the provider.
  return {
    resolvePartials,
    getOrLoadTemplate,
    getTemplateUrlForUserViewType,
    getControllerNameForUserViewType,
    getDetailsViewSubStateConfigForGlobalView: makeEntrySubState,
    $get: inject([], () => ({})),
  } satisfies RouterServiceProvider & { $get: unknown };
}

// Configuration blocks inject this as `RouterServiceProvider`. Injecting `RouterService` itself
// yields the empty object from `$get`.
module('tavrin.router').provider('RouterService', makeProvider);
