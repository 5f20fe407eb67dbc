import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { followRight } from '../../../binding/followRight';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { List, ListElement } from '../../../shared/records';
import type { DragAndDropConfiguration, ModelDrop } from '../../../ui/contracts';

/** Lets the user reorder the fields of an entry by dragging their names. */
lazyModule('tavrin.collection.entry').directive(
  'detailsViewDnd',
  inject(['TavrinStore'], (TavrinStore) => ({
    restrict: 'A',
    // runs before the drag-and-drop directive on the same element, which reads the configuration
    priority: 10,
    link: {
      pre(scope: angular.IScope & { list$?: ReadOnlyObservableValue<List>; detailsViewDragAndDrop?: DragAndDropConfiguration }) {
        const canSort$ = followRight(scope, TavrinStore, scope.list$!, 'updateListElements');

        scope.detailsViewDragAndDrop = {
          name: 'details-view-dnd',
          inProgressClass: 'tavrin-details-view-drag-in-progress',
          options: {
            direction: 'vertical',
            axis: 'y',
            mirrorContainer: document.body,
            moves: () => canSort$.getValue(),
          },
          on: {
            // fix the width, since outside its list the row would be as wide as the page
            drag: (_event, row: JQLite) => void row.css('width', `${row.outerWidth()}px`),
            dragend: (_event, row: JQLite) => void row.css('width', ''),
            'drop-model'(_event, _row, _target, _source, { target: elements, targetIndex }: ModelDrop<ListElement>) {
              void TavrinStore.dispatch(
                TavrinStore.elements({ listId: scope.list$!.getValue().id }).sort({
                  beforeAnchorId: elements[targetIndex - 1]?.id ?? -1,
                  toSortId: elements[targetIndex].id,
                }),
              );
            },
          },
        };
      },
    },
  })),
);
