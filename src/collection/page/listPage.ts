import type { Transition } from '@uirouter/angularjs';
import { retryFailedLoad } from '../../binding/failedLoad';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { ElementCategory, List, ListElement, WorkspaceWithLists } from '../../shared/records';
import type { WorkspaceOrSharedLists } from '../../workspaces/contracts';
import type { ViewModel } from '../../workspaces/contracts/viewModel';
import type { ListFilter } from '../contracts';

/** One showing of a list in one view, from its address to the moment when the page is left or loaded again. */
export interface ListPage {
  /** Another record once the list has become one of the running edition. */
  list: List;
  readonly workspace: WorkspaceWithLists | WorkspaceOrSharedLists;
  readonly elementcategories: readonly ElementCategory[];
  /** The one that led here. */
  readonly transition: Transition;
  readonly $injector: Injector;
  hasEnded(): boolean;
  /** Runs at once when the page has ended already: what a late step begins ends with it. */
  onEnd(end: () => void): void;
  /** Resolves once the user is nowhere under way: whoever changes the address before would take him back. */
  awaitRest(): Promise<void>;
  /** Begins the page anew. What the user has asked for meanwhile goes first: it may lead elsewhere. */
  reload(): void;
  /** For a page without a view: begins it anew once there is a connection, or when the user clicks its tab. */
  retryLater(): void;
}

/** What the steps before the view is drawn have found out. */
export interface ListPageContent {
  view: ViewModel;
  elements: ListElement[];
  filter: ListFilter;
}

/** The router's `RejectType.SUPERSEDED`. */
const superseded = 2;
const isOvertaken = (transition: PromiseLike<unknown>) =>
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
  async function awaitRest() {
    const { globals } = values.$injector.get('$uiRouter');
    while (globals.transition) await globals.transition.promise.catch(() => {});
  }
  let isReloading = false;
  async function reload() {
    if (isReloading) return;
    isReloading = true;
    await awaitRest();
    // another transition may overtake the reload, and leave this page where it is
    while (!ended && (await isOvertaken(values.$injector.get('$state').reload('list')))) await awaitRest();
    isReloading = false;
  }

  return {
    ...values,
    awaitRest,
    reload: () => void reload(),
    retryLater: () => retryFailedLoad(scope, values.$injector, () => !isReloading, reload),
    hasEnded: () => ended,
    onEnd(end) {
      if (ended) end();
      else ends.push(end);
    },
  };
}
