import { isEqual } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListEntry, Uuid } from '../../shared/records';
import type { SelectionFocus } from '../../ui/contracts';
import type { MapNode } from './mapTree';
import type { NodeLook, Scene } from './scene';

export interface NodeContext {
  scene: Scene;
  selectionFocus: SelectionFocus;
  getNode(uuid: Uuid): MapNode | undefined;
  /** Returns the entry of a node that has a card. */
  getEntry(uuid: Uuid): ListEntry | undefined;
}

const block = 'tavrin-mindmap-view-v2__node';

/** Changes the elements directly. A drag moves a whole branch on every pointer event, which a digest would slow down. */
function drawBox(element: HTMLElement, line: Element, look: NodeLook, former?: NodeLook) {
  Object.assign(element.style, {
    left: `${look.x}px`,
    top: `${look.y}px`,
    width: `${look.width}px`,
    minHeight: `${look.minHeight}px`,
    borderBottomWidth: `${look.lineWidth}px`,
    borderBottomColor: look.color,
  });
  element.classList.toggle(`${block}--right`, look.isOnRight);
  element.classList.toggle(`${block}--left`, !look.isOnRight);
  element.classList.toggle(`${block}--top-level`, look.depth === 0);
  element.classList.toggle(`${block}--does-not-match-filter`, !look.matchesFilter);
  element.classList.toggle(`${block}--dragging`, look.isDragged);
  // Change the class only if necessary, because dragging an unconnected entry sets it too.
  if (look.isDropTarget !== former?.isDropTarget) element.classList.toggle('tavrin-mindmap-view-v2__dropzone--over', look.isDropTarget);
  element.ariaLevel = String(look.depth + 1);
  element.ariaExpanded = look.childCount > 0 ? String(!look.isCollapsed) : null;
  element.ariaHidden = look.hasCard ? null : 'true';
  line.setAttribute('d', look.path);
  line.setAttribute('stroke', look.color);
  line.setAttribute('stroke-width', String(look.lineWidth));
}

/** Shows a node of a mind map: its card, its buttons and the line to its parent. The attribute contains `{ uuid, context }`. */
lazyModule('tavrin.viewModi.mindmap-v2').directive(
  'tavrinMindmapNode',
  inject([], () => ({
    restrict: 'A',
    scope: true,
    templateUrl: '/lazy-modules/tavrin.viewModi.mindmap-v2/mindmap-view-node',
    controller: inject(['$attrs', '$element', '$scope'], ($attrs, $element, $scope) => {
      const { uuid, context }: { uuid: Uuid; context: NodeContext } = $scope.$eval($attrs.tavrinMindmapNode);
      const { scene, selectionFocus } = context;
      const [line] = $element.find('.tavrin-mindmap-view-v2__connection-path');
      const [hasCard$, isCollapsed$, childCount$] = [ObservableValue(false), ObservableValue(false), ObservableValue(0)];
      /** Creates the buttons on first use, since most nodes are only scrolled past. */
      const hasButtons$ = ObservableValue(false);
      let shown: NodeLook | undefined;
      let node = context.getNode(uuid);

      function draw() {
        const look = scene.describe(uuid);
        if (!look || isEqual(look, shown)) return;
        drawBox($element[0], line, look, shown);
        shown = look;
        hasCard$.setValue(look.hasCard);
        isCollapsed$.setValue(look.isCollapsed);
        childCount$.setValue(look.childCount);
      }
      const showButtonsIfSelected = () => selectionFocus.getCursor() === uuid && hasButtons$.setValue(true);

      $element.attr({ 'list-entry-uuid': uuid, 'selection-key': uuid }).one('mouseenter touchstart', () => hasButtons$.setValue(true));
      showButtonsIfSelected();
      onScopeEnd($scope, scene.register(uuid, $element[0], draw), selectionFocus.onChange(showButtonsIfSelected));
      expose($scope, {
        hasCard$,
        hasButtons$,
        isCollapsed$,
        childCount$,
        getEntry: () => context.getEntry(uuid),
        /** Returns the last known node if the entry has left the map before its element is removed. */
        getNode() {
          node = context.getNode(uuid) ?? node;
          return node;
        },
      });
    }),
  })),
);
