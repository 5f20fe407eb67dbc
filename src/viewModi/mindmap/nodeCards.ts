/*
 * Turns the nodes of the map into compiled AngularJS cards, and supplies the drawing library with
 * hooks to draw, export and remove them. A drawn card gets a child scope with its entry, and stays
 * in `cards` under its node's id until the node is removed. The set of filtered-out entries is
 * kept apart from the cards, so that a card drawn later gets the same mark as those already on the
 * page.
 */
import { memoize } from 'lodash-es';
import { expose } from '../../binding/screen';
import { drawElement } from '../../binding/utils/drawElement';
import type { Injector } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import type { ListEntry, Uuid } from '../../shared/records';
import type { Config } from './bravinet/config';
import type { Node } from './bravinet/model';
import { getScrollContainer } from './bravinet/page';
import type { Connections } from './connections';

const clearRow = `<tavrin-ui-list-row selectable tav-if="mayEdit$" ng-click="clearMindmap()">
  <tavrin-ui-list-row-left><i class="tvi tvi-mode-mindmap"></i></tavrin-ui-list-row-left>
  <tavrin-ui-list-row-title><span translate="MINDMAP_VIEW.VIEW_CONTENT.CLEAR_MINDMAP"></span></tavrin-ui-list-row-title>
</tavrin-ui-list-row>`;

/** Needs a wrapper, because the card replaces its element, and moves into an overlay while its menu is open. */
const makeMarkup = (isRoot: boolean, startsInEditMode: boolean) => `<div class="tavrin-mindmap-view-node"><tavrin-badge
  class="tavrin-mindmap-view-dropzone ${isRoot ? 'tavrin-mindmap-view-root-badge' : ''}" tavrin-kill-tavrin-click-events-on-drag
  list="list$" list-entry="listEntry" split-elements-filter="splitElementsFilter(args.listElement)"
  max-list-elements="badgeConfig$.maxNumberOfElementsInBadge" image-position="badgeConfig$.imagePosition"
  checkbox-position="badgeConfig$.checkboxPosition" one-line="badgeConfig$.oneLine"
  ${startsInEditMode ? 'start-in-edit-mode="true"' : ''}>${isRoot ? clearRow : ''}</tavrin-badge></div>`;

interface Options {
  $injector: Injector;
  /** Provides the names used in the markup of the cards. */
  scope: angular.IScope;
  connections: Connections;
  getEntryName(): string;
}

/** Creates the card of each node. Its scope ends with the node. */
export function makeNodeCards({ $injector, scope, connections, getEntryName }: Options) {
  // The markup depends on two booleans, so at most four templates are compiled, however many nodes
  // there are.
  const compile = memoize((markup: string) => $injector.get('$compile')(markup));
  const errorText = () => $injector.get('$translate').instant('MINDMAP_VIEW.LEGACY.MISSING_ENTRY');
  const cards = new Map<string, { uuid: Uuid; scope: angular.IScope; element: JQLite }>();
  let filteredOut: ReadonlySet<Uuid> = new Set();

  // The class belongs on the badge inside the wrapper, not on the wrapper itself.
  const mark = ({ uuid, element }: { uuid: Uuid; element: JQLite }) =>
    element.children('.tavrin-mindmap-view-dropzone').toggleClass('tavrin-mindmap-view-badge-filtered', filteredOut.has(uuid));

  function renderCard(node: Node, listEntry: ListEntry) {
    const cardScope = scope.$new();
    expose(cardScope, { listEntry });
    // Passing a clone function makes AngularJS link a copy of the cached template. Without it, all
    // cards with the same markup would share one element.
    const element = compile(makeMarkup(node.isRoot(), connections.takeUntitled(listEntry)))(cardScope, () => {});
    const card = { uuid: listEntry.uuid, scope: cardScope, element };
    cards.set(node.id, card);
    // `markFilteredOut` reaches only the cards that exist when it is called, so a new card has to
    // be marked here.
    mark(card);
    return element[0];
  }

  const hooks: Pick<Config, 'renderNode' | 'renderForExport' | 'onBeforeNodeRemoved'> = {
    renderNode(node) {
      // Needed because the library draws outside of any digest.
      scope.$applyAsync();
      // Runs before the lookup below, so that a connection made for the root is already found
      // there.
      if (node.isRoot()) connections.connectRoot(node);
      const entry = connections.getListEntryForNode(node);
      return entry
        ? renderCard(node, entry)
        : drawElement('div', 'tavrin-mindmap-view-node tavrin-mindmap-view-node--missing', errorText());
    },

    renderForExport(node) {
      const entry = connections.getListEntryForNode(node);
      // With the entry name 'Task' and the id 12, this gives 'Task 12'. It is used when the
      // display string is missing or empty, and is then set in italics.
      const placeholder = entry ? `${getEntryName()} ${entry.id ?? ''}` : errorText();
      return {
        caption: entry?.displayString || placeholder,
        font: { weight: 'normal', style: entry?.displayString ? 'normal' : 'italic', size: node.isRoot() ? 20 : 15, color: '#222' },
      };
    },

    onBeforeNodeRemoved(node) {
      for (const nodeId of node === 'ALL' ? [...cards.keys()] : [node.id]) {
        // A node whose entry is missing was drawn without a card, so there may be nothing to clean
        // up.
        const card = cards.get(nodeId);
        cards.delete(nodeId);
        // The child scope would otherwise live, with its watchers, as long as the scope of the
        // whole view.
        card?.scope.$destroy();
        card?.element.remove();
      }
      jQuery(getScrollContainer()).trigger($injector.get('TavrinUiDragAndDropScrollInterface').events.end);
    },
  };

  return {
    hooks,
    markFilteredOut(uuids: readonly Uuid[]) {
      // Replaces the earlier set, so cards that are no longer in it lose their mark.
      filteredOut = new Set(uuids);
      for (const card of cards.values()) mark(card);
    },
  };
}
