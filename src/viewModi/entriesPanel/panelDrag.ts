import { onScopeEnd } from '../../binding/screen';
import type { ListEntriesDndConfig } from '../../entries/contracts';
import type { Injector } from '../../framework/injectables';
import type { ListEntry } from '../../shared/records';
import type { CardList } from './cardList';
import { getOutOfTheWay } from './getOutOfTheWay';
import type { PanelContext } from './unconnectedEntriesPanel';

interface Options {
  $injector: Injector;
  panel: PanelContext;
  cardList: Pick<CardList, 'findRow'>;
  /** The selector of the elements on which a card can be dropped. */
  targets: string;
  /** Added to the target under the card. */
  overClass: string;
  /** Added to the page during a drag. */
  dragClass?: string;
  mayDrag(): boolean;
  drop(entry: ListEntry, target: Element): unknown;
  /** The map that the panel covers on a phone. */
  covered?: { canvas: JQLite; dialogClass: string; windowClass: string; awayClass: string };
}

/** Lets the user drag the cards of a panel into the view beside it. */
export function makePanelDrag({
  $injector,
  panel,
  cardList,
  targets,
  overClass,
  dragClass,
  mayDrag,
  drop,
  covered,
}: Options): ListEntriesDndConfig {
  function markTarget(target?: Element) {
    for (const marked of document.querySelectorAll(`.${overClass}`)) marked.classList.remove(overClass);
    target?.classList.add(overClass);
  }
  const markPage = (isDragging: boolean) => dragClass && document.body.classList.toggle(dragClass, isDragging);
  function cleanUp() {
    markTarget();
    markPage(false);
  }
  onScopeEnd(panel.scope, cleanUp);

  return {
    containerSelector: `${targets}, .tavrin-entries-panel .virtual-scroller-canvas`,
    listEntryElementSelector: '[virtual-scroller-index][list-entry-uuid]',
    dragConfig: {
      direction: 'vertical',
      // Copy, since the row belongs to the virtual scroller, which removes it when the store reports the change.
      copy: true,
      moves: (item: Element) => mayDrag() && panel.element[0].contains(item),
      accepts: (_item: Element, target: Element) => target.matches(targets),
    },
    onDragInstanceReady({ dragInstance }) {
      dragInstance.on('drag', () => markPage(true));
      dragInstance.on('over', (_item: Element, target: Element) => markTarget(target));
      dragInstance.on('out', () => markTarget());
      dragInstance.on('dragend', cleanUp);
      if (!covered || !$injector.get('tavrinIsOnMobilePhone')) return;
      getOutOfTheWay({ $injector, scope: panel.scope, drake: dragInstance, element: panel.element, close: panel.close, ...covered });
    },
    drop({ listEntryIdentifier, listEntryElement, targetElement }) {
      listEntryElement.remove();
      const entry = cardList.findRow(listEntryIdentifier);
      if (entry) drop(entry, targetElement);
    },
  };
}
