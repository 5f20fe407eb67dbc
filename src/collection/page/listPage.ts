import type { Transition } from '@uirouter/angularjs';
import { retryFailedLoad } from '../../binding/failedLoad';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { ElementCategory, List, ListElement, WorkspaceWithLists } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts/viewModel';
import type { ListFilter } from '../contracts';

/** A list that is shown in one view, from reading the URL until the page is left or reloaded. */
export interface ListPage {
  /** Replaced by another record when the list is converted for the running edition. */
  list: List;
  readonly workspace: WorkspaceWithLists;
  readonly elementcategories: readonly ElementCategory[];
  /** The transition that has opened this page. */
  readonly transition: Transition;
  readonly $injector: Injector;
  hasEnded(): boolean;
  /** Calls back when the page ends. If it has ended already, calls back immediately, so that late steps clean up too. */
  onEnd(end: () => void): void;
  /** Resolves once no navigation is in progress. Changing the URL earlier would cancel the user's navigation. */
  awaitNavigation(): Promise<void>;
  /** Reloads the page, after any navigation that is in progress. */
  reload(): void;
  /** Used if the view cannot be shown. Reloads the page once there is a connection, or when the user clicks the view's tab. */
  retryLater(): void;
}

/** The data that is loaded before the view is drawn. */
export interface ListPageContent {
  view: ViewModel;
  elements: ListElement[];
  filter: ListFilter;
}

/** The router's `RejectType.SUPERSEDED`. */
const superseded = 2;
export const isSuperseded = (transition: PromiseLike<unknown>) =>
  transition.then(
    () => false,
    (rejection) => rejection?.type === superseded,
  );

export function makeListPage(
  scope: angular.IScope,
  values: Pick<ListPage, 'list' | 'workspace' | 'elementcategories' | 'transition' | '$injector'>,
): ListPage {
  const ends: (() => void)[] = [];
  let ended = false;
  onScopeEnd(scope, () => {
    ended = true;
    for (const end of ends) end();
  });
  async function awaitNavigation() {
    const { globals } = values.$injector.get('$uiRouter');
    while (globals.transition) await globals.transition.promise.catch(() => {});
  }
  let isReloading = false;
  async function reload() {
    if (isReloading) return;
    isReloading = true;
    await awaitNavigation();
    // another transition may supersede the reload without leaving this page
    while (!ended && (await isSuperseded(values.$injector.get('$state').reload('list')))) await awaitNavigation();
    isReloading = false;
  }

  return {
    ...values,
    awaitNavigation,
    reload: () => void reload(),
    retryLater: () => retryFailedLoad(scope, values.$injector, () => !isReloading, reload),
    hasEnded: () => ended,
    onEnd(end) {
      if (ended) end();
      else ends.push(end);
    },
  };
}
