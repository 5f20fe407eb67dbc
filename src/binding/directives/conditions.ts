/*
 * Shows and removes copies of a template as a followed expression changes. A condition holds at
 * most one copy, while a switch shows all cases found under the key of its value. The cases put
 * themselves into the map of the switch's controller when they are linked. Each copy has its own
 * scope, which is destroyed before the leave animation starts, so a block on its way out no longer
 * reacts to changes. The anchor stays in the page and marks where copies are inserted.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { appendEndMarker, blockOf, type Clone } from './blocks';

type Leaving = ReturnType<angular.animate.IAnimateService['leave']>;
/** The animation only passes false if the removal was cancelled. Without an animation, the parameter is undefined. */
const whenDone = (leaving: Leaving, callback: (wasCancelled: boolean) => void) => leaving.done((response) => callback(response === false));

/** Uses the whole element as a template. */
const elementTemplate = { restrict: 'A', transclude: 'element', multiElement: true } as const;

interface SwitchCase {
  transclude: angular.ITranscludeFunction;
  anchor: JQLite;
}

interface SwitchController {
  /** Maps "!" and the value, or "?" for the default, to the cases to show. */
  cases: Map<string, SwitchCase[]>;
}

function addCase({ cases }: SwitchController, key: string, entry: SwitchCase) {
  // Cases with the same key stay in the order in which they were linked, and are shown in that
  // order.
  const entries = cases.get(key);
  if (entries) entries.push(entry);
  else cases.set(key, [entry]);
}

module('tavgular')
  .directive(
    'tavIf',
    inject(['$animate', '$compile', 'tavgularFollow'], ($animate, $compile, follow) => ({
      ...elementTemplate,
      priority: 600,
      terminal: true,
      $$tlb: true,
      link(scope, anchor, attributes, _controller, transclude) {
        let shown: { clone: Clone; scope: angular.IScope } | undefined;
        // The block whose leave animation may still be running.
        let leaving: JQLite | undefined;

        function show() {
          transclude!((clone, childScope) => {
            // The marker must join the set before it enters, so that it is inserted together with
            // the block and closes it.
            appendEndMarker($compile, clone!, 'tavIf', attributes.tavIf);
            shown = { clone: clone!, scope: childScope! };
            $animate.enter(clone!, anchor.parent(), anchor);
          });
        }

        function hide({ clone, scope: childScope }: { clone: Clone; scope: angular.IScope }) {
          shown = undefined;
          // When the condition flips quickly, an earlier copy may still be animating out. It goes
          // at once, so that copies do not pile up.
          leaving?.remove();
          const block = blockOf(clone);
          leaving = block;
          childScope.$destroy();
          whenDone($animate.leave(block), (wasCancelled) => {
            // A later `hide` may have stored a newer block by now, which the end of this older
            // animation must not forget.
            if (!wasCancelled && leaving === block) leaving = undefined;
          });
        }

        follow({
          scope,
          expression: attributes.tavIf,
          element: anchor,
          update(value) {
            // Only truthiness counts: a change from 1 to 2 keeps the block and its state, and 0
            // removes it.
            if (value && !shown) show();
            else if (!value && shown) hide(shown);
          },
        });
      },
    })),
  )
  .directive(
    'tavSwitch',
    inject(['$animate', '$compile', 'tavgularFollow'], ($animate, $compile, follow) => ({
      restrict: 'A',
      require: 'tavSwitch',
      controller: inject([], function (this: SwitchController) {
        this.cases = new Map();
      }),
      // Children are linked before this function runs, so the cases in the switch's own template
      // are registered before following starts.
      link(scope, element, attributes, { cases }: SwitchController) {
        const leaving = new Set<Leaving>();
        let shown: { clone: Clone; scope: angular.IScope }[] = [];

        follow({
          scope,
          expression: attributes.tavSwitch || attributes.on,
          element,
          update(value) {
            // Finishes the removals of an earlier change immediately, so that old blocks do not
            // linger beside the new ones.
            for (const removal of leaving) $animate.cancel(removal);
            leaving.clear();
            for (const block of shown) {
              block.scope.$destroy();
              const removal = $animate.leave(blockOf(block.clone));
              // Added before `whenDone`, because a removal that is already finished calls back at
              // once and would otherwise stay in the set.
              leaving.add(removal);
              whenDone(removal, () => leaving.delete(removal));
            }
            shown = [];

            // Values match as text: the number 2 finds the case "2". The "!" keeps a value "?"
            // apart from the key of the default.
            for (const { transclude, anchor } of cases.get(`!${value}`) ?? cases.get('?') ?? []) {
              transclude((clone, childScope) => {
                appendEndMarker($compile, clone!, 'tavSwitchWhen');
                shown.push({ clone: clone!, scope: childScope! });
                $animate.enter(clone!, anchor.parent(), anchor);
              });
            }
          },
        });
      },
    })),
  )
  .directive(
    'tavSwitchWhen',
    inject([], () => ({
      ...elementTemplate,
      priority: 1200,
      require: '^tavSwitch',
      link(_scope, anchor, attributes, controller: SwitchController, transclude) {
        const { tavSwitchWhen, tavSwitchWhenSeparator } = attributes;
        const values: string[] = tavSwitchWhenSeparator ? tavSwitchWhen.split(tavSwitchWhenSeparator) : [tavSwitchWhen];
        // With the separator "|", "a|b" is stored under "!a" and "!b". The set drops repeated
        // values, which would show the block twice.
        for (const value of new Set(values)) addCase(controller, `!${value}`, { transclude: transclude!, anchor });
      },
    })),
  )
  .directive(
    'tavSwitchDefault',
    inject([], () => ({
      ...elementTemplate,
      priority: 1200,
      require: '^tavSwitch',
      link(_scope, anchor, _attributes, controller: SwitchController, transclude) {
        addCase(controller, '?', { transclude: transclude!, anchor });
      },
    })),
  );
