import type { Transition } from '@uirouter/angularjs';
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
}

/** What the steps before the view is drawn have found out. */
export interface ListPageContent {
  view: ViewModel;
  elements: ListElement[];
  filter: ListFilter;
}

export function makeListPage(
  scope: angular.IScope,
  values: Pick<ListPage, 'list' | 'workspace' | 'elementcategories' | 'transition' | '$injector'>,
): ListPage {
  const ends: (() => void)[] = [];
  let ended = false;
  scope.$on('$destroy', () => {
    ended = true;
    for (const end of ends) end();
  });
  return {
    ...values,
    hasEnded: () => ended,
    onEnd(end) {
      if (ended) end();
      else ends.push(end);
    },
  };
}
