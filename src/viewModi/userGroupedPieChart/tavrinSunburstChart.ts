/*
 * Turns a tree of groups into SVG paths and reports selected and highlighted paths to the host.
 * The groups are laid out as arcs, and the arcs on the selected path, or else on the pointed one,
 * form the highlighted sequence. That sequence sets the opacity of the arcs, the content of the
 * centre and the path given to onGroupsHighlighted. Visible arcs and pointer targets are separate
 * layers, so a change of highlight redraws only the arcs.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { drawOnChange, makeLayer, setAttributes } from '../timeAxis/drawing';
import type { ChartGroup, ChartTotals } from '../userChartShared/grouping';
import { findArcsOnPath, layOutSunburst, type PieGroup, type SunburstArc } from './sunburst';

interface Bindings {
  /**
   * While this is undefined, no arcs are laid out.
   */
  groups$: ReadOnlyObservableValue<PieGroup[] | undefined>;
  /** Shown in the centre while nothing is highlighted. */
  rootData$: ReadOnlyObservableValue<ChartTotals | undefined>;
  selectedGroups$: ReadOnlyObservableValue<ChartGroup[]>;
  onGroupsSelected(locals: { groups: PieGroup[] }): void;
  /**
   * Gets the path of the deepest highlighted arc, from the top level down, or an empty array when
   * nothing is highlighted.
   */
  onGroupsHighlighted(locals: { groups: PieGroup[] }): void;
}

/**
 * SVG elements need their namespace. A path made with createElement would be an unknown HTML
 * element and stay invisible.
 */
const makeSvgElement = <Name extends 'path' | 'title'>(name: Name) => document.createElementNS('http://www.w3.org/2000/svg', name);

/** Shows a tree of groups as rings around an empty centre. Highlights the selected path, or else the one under the pointer. */
lazyModule('tavrin.viewModi.userGroupedPieChart').component('tavrinSunburstChart', {
  templateUrl: '/templates/viewModi/userGroupedPieChart/sunburst-chart',
  controller: inject(
    ['$attrs', '$element', '$scope', 'tavgularComponentBindings'],
    function (this: angular.IController, $attrs, $element, $scope, tavgularComponentBindings) {
      const given = tavgularComponentBindings<Bindings>($scope, $attrs, {
        groups$: '$',
        rootData$: '$',
        selectedGroups$: '<',
        onGroupsSelected: '&',
        onGroupsHighlighted: '&',
      });
      const arcs$ = computed($scope, [given.groups$], (groups) => layOutSunburst(groups ?? []));
      const pointedPath$ = ObservableValue<PieGroup[]>([]);
      // Filtering keeps the level-by-level order of the arcs, so the last arc is the deepest. The
      // users of this value rely on that when they call at(-1).
      const highlightedSequence$ = computed($scope, [arcs$, given.selectedGroups$, pointedPath$], (arcs, selected, pointed) =>
        findArcsOnPath(arcs, selected.length > 0 ? selected : pointed),
      );
      // The DOM listeners below run outside Angular's digest, so the change has to be brought into
      // one.
      const point = (groups: PieGroup[]) => inDigest($scope, () => pointedPath$.setValue(groups));
      onScopeEnd(
        $scope,
        highlightedSequence$.onChange((arcs) => given.onGroupsHighlighted({ groups: arcs.at(-1)?.groups ?? [] })),
      );

      // Draws the hundreds of arcs without a template, because a scope for each would slow down every digest.
      this.$postLink = () => {
        const [arcLayer, targetLayer] = $element.find('g');
        const drawArcs = makeLayer<SunburstArc>(arcLayer, () => {
          const node = makeSvgElement('path');
          return {
            node,
            update(arc) {
              const highlighted = highlightedSequence$.getValue();
              // The comparison by identity works because the highlighted sequence is filtered from
              // the very objects in arcs$.
              setAttributes(node, { d: arc.shape, opacity: highlighted.length === 0 || highlighted.includes(arc) ? '1' : '0.5' });
              node.style.setProperty('--group-color', arc.groups[arc.groups.length - 1].colorHex);
            },
          };
        });
        const drawTargets = makeLayer<SunburstArc>(targetLayer, ({ groups }) => {
          const node = makeSvgElement('path');
          const title = node.appendChild(makeSvgElement('title'));
          let path = groups;
          node.addEventListener('mouseenter', () => point(path));
          return {
            node,
            update(arc) {
              // The mouseenter listener is attached once and reads this variable, so it must
              // follow the arc at every update.
              path = arc.groups;
              title.textContent = path.map(({ name }) => name).join(' › ');
              setAttributes(node, { d: arc.target });
            },
          };
        });
        // The event mouseleave fires when the pointer leaves the layer as a whole, not when it
        // moves from one target to the next, so the highlight is not cleared in between.
        targetLayer.addEventListener('mouseleave', () => point([]));
        drawOnChange($scope, [arcs$, highlightedSequence$], () => drawArcs(arcs$.getValue()));
        drawOnChange($scope, [arcs$], () => drawTargets(arcs$.getValue()));
      };

      expose($scope, {
        center$: computed($scope, [highlightedSequence$, given.rootData$], (arcs, rootData) => arcs.at(-1)?.groups.at(-1) ?? rootData),
        // Uses the pointed path, which is kept up to date even while a selection holds the
        // highlight. A click beside all targets therefore passes an empty path.
        onChartClicked: () => given.onGroupsSelected({ groups: pointedPath$.getValue() }),
      });
    },
  ),
});
