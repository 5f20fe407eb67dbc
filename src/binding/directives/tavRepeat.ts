/*
 * Repeats an element for each item of a collection. The expression is parsed once at compile time,
 * and each linked anchor gets its own blocks. On every update the collection is listed with ids,
 * checked for duplicates and only then rendered.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { makeRepeatBlocks } from './repeatBlocks';
import { findDuplicate, makeTracking, parseRepeatExpression } from './repeatExpression';

module('tavgular').directive(
  'tavRepeat',
  inject(['$animate', '$compile', '$parse', 'tavgularFollow'], ($animate, $compile, $parse, follow) => ({
    restrict: 'A',
    priority: 1000,
    terminal: true,
    transclude: 'element',
    multiElement: true,
    $$tlb: true,

    compile(_element, { tavRepeat: expression }) {
      // An expression that cannot be parsed throws here, before anything is linked.
      const names = parseRepeatExpression(expression);
      const track = makeTracking(names, $parse, { skipsDollarKeys: true });

      return (scope, anchor, _attributes, _controller, transclude) => {
        const blocks = makeRepeatBlocks(
          { $animate, $compile },
          { directive: 'tavRepeat', expression, names, anchor, transclude: transclude! },
        );

        follow({
          scope,
          expression: names.collection,
          element: anchor,
          update(collection) {
            // The alias gets the collection itself, not the tracked items, and is set before the
            // rows are rendered.
            if (names.alias) Object.assign(scope, { [names.alias]: collection });
            const items = track(scope, collection);
            // Blocks are stored by id, so two items with one id would compete for the same block.
            // The check therefore has to come before `render`, which leaves the existing rows as
            // they are when it throws.
            const duplicate = findDuplicate(items);
            if (duplicate) {
              console.error(
                "Duplicates in a repeater are not allowed. Use 'track by' expression to specify unique keys. Repeater: {0}, Duplicate key: {1}, Duplicate value: {2}",
                expression,
                duplicate.id,
                duplicate.value,
              );
              throw new Error('tavRepeat Error');
            }
            blocks.render(items);
          },
        });
      };
    },
  })),
);
