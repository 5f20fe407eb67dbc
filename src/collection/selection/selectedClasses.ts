/*
 * Keeps a CSS class on an element in step with the selection. One factory builds two attribute
 * directives, for entries and for fields, which differ in the uuid attribute they read and in the
 * question they put to the selection. Each follows both the selection and its own bound ids, since
 * either can change the answer.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { Uuid } from '../../shared/records';
import type { CollectionServiceSelectedEntries } from '../contracts';

interface Bindings {
  listId$: ReadOnlyObservableValue<number>;
  uuid$: ReadOnlyObservableValue<Uuid>;
}
/**
 * Takes the selection as an argument, because the predicates are written where nothing is
 * injected.
 */
type IsSelected = (selection: CollectionServiceSelectedEntries, listId: number, uuid: Uuid) => boolean;

/** Adds a class to an element while the entry or field in its attributes is selected. */
const selectedClass = (directiveName: string, uuidAttribute: string, isSelected: IsSelected) =>
  inject(['CollectionServiceSelectedEntries', 'tavgularBindings', 'tavgularUtils'], (selection, tavgularBindings, { apply }) => ({
    restrict: 'A' as const,
    link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
      // The value of the directive's own attribute is the class name, read once at linking.
      const className = attributes[directiveName];
      const { listId$, uuid$ } = tavgularBindings<Bindings>(scope, attributes, { listId$: '$', uuid$: `$${uuidAttribute}` });
      let hasClass = false;

      function update() {
        const uuid = uuid$.getValue();
        // Without a uuid, the element counts as not selected, and the selection is not asked.
        const selected = Boolean(uuid) && isSelected(selection, listId$.getValue(), uuid);
        // Spares the elements whose state stays the same an `apply` on each change of the
        // selection.
        if (selected === hasClass) return;
        hasClass = selected;
        apply(scope, () => element.toggleClass(className, hasClass));
      }
      const stops = [selection.onChange(update), ObservableValue.stream([listId$, uuid$], update)];
      onScopeEnd(scope, () => {
        // Otherwise the selection would go on calling `update` for an element that is gone.
        for (const stop of stops) stop();
      });
    },
  }));

module('tavrin.viewModi')
  .directive(
    'tavrinListEntrySelectedClass',
    selectedClass('tavrinListEntrySelectedClass', 'listEntryUuid', (selection, listId, listEntryUuid) =>
      selection.isListEntrySelected({ listId, listEntryUuid }),
    ),
  )
  .directive(
    'tavrinListElementSelectedClass',
    selectedClass('tavrinListElementSelectedClass', 'listElementUuid', (selection, listId, listElementUuid) =>
      selection.isListElementSelected({ listId, listElementUuid }),
    ),
  );
