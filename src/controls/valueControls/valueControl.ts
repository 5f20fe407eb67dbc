import type { InstructionsFor, ReadOnlyObservableValue } from '../../binding/contracts';
import { followRight } from '../../binding/followRight';
import { computed, expose } from '../../binding/screen';
import type { ControlOptions, ValueControlScope } from '../../entries/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement, ListEntry } from '../../shared/records';
import { getEntryValue, type ValueOfPart, type ValuePart } from '../../shared/utils/entries/entryValue';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  listElement$: ReadOnlyObservableValue<ListElement>;
  /** Follows the stored entry, even during an edit. */
  listEntry$: ReadOnlyObservableValue<ListEntry>;
}

/** The scope that all controls in the entry details have in common. */
export interface ValueControl extends ValueControlScope, Bindings {
  /** True if the user may edit entries of the list, and this one is not archived. */
  canEdit$: ReadOnlyObservableValue<boolean>;
  /** Returns the field's value for a suffix, including the user's own unsent changes. Null if there is none. */
  getStored<Part extends ValuePart>(suffix: Part): ValueOfPart<Part> | null;
  /** Saves values by suffix. */
  save(values: Record<string, unknown>): angular.IPromise<unknown>;
}

export interface ValueControlPlace {
  scope: angular.IScope;
  element: JQLite;
  attributes: angular.IAttributes;
}

/** Whether the control shows the name and icon of its field. */
export interface ControlLabel {
  showElementName: boolean;
  showElementIcon: boolean;
}

/** A control declares its own bindings, which are on its scope beside the common ones. */
export type ConnectValueControl = <Own extends object = object>(
  place: ValueControlPlace,
  options?: Partial<ControlOptions>,
  bindings?: InstructionsFor<Own>,
) => ValueControl & Own;

declare module '../../framework/injectables' {
  interface Injectables {
    connectValueControl: ConnectValueControl;
  }
}

/** Sets up the scope of a control: its bindings, its mode, and empty functions for everything that it does not support. */
lazyModule('tavrin.controls.values').factory(
  'connectValueControl',
  inject(
    ['$q', 'EntryServiceArrowNavigation', 'TavrinStore', 'tavgularComponentBindings'],
    ($q, EntryServiceArrowNavigation, TavrinStore, tavgularComponentBindings): ConnectValueControl =>
      <Own extends object>(
        { scope, element, attributes }: ValueControlPlace,
        options?: Partial<ControlOptions>,
        bindings?: InstructionsFor<Own>,
      ) => {
        const control = scope as ValueControl & Own;
        expose(control, tavgularComponentBindings<Bindings>(scope, attributes, { list$: '$', listElement$: '$', listEntry$: '$' }));
        if (bindings) Object.assign(control, tavgularComponentBindings<Own>(scope, attributes, bindings));
        EntryServiceArrowNavigation.initControl(scope, element, options);

        const isPermitted$ = followRight(control, TavrinStore, control.list$.getValue(), 'updateListEntries');
        // an edit that has begun ends, and what was typed can be copied
        isPermitted$.onChange((isPermitted) => {
          const isEdited = control.controlMode$.getValue() === control.ControlModi.EDIT;
          if (!isPermitted && isEdited) control.$emit('tavrin-entry-arrow-navigation-set-selected-to-read');
        });
        return Object.assign(control, {
          canEdit$: computed(
            control,
            [isPermitted$, control.listEntry$],
            (isPermitted, { deprecated_at }) => isPermitted && !deprecated_at,
          ),
          getStored: <Part extends ValuePart>(suffix: Part) =>
            getEntryValue(TavrinStore.withOwnChanges(control.listEntry$.getValue()), control.listElement$.getValue(), suffix) ?? null,
          save(values: Record<string, unknown>) {
            const { uuid } = control.listElement$.getValue();
            const entry = control.listEntry$.getValue();
            const keys = Object.fromEntries(Object.entries(values).map(([suffix, value]) => [`${uuid}_${suffix}`, value]));
            return TavrinStore.dispatch(TavrinStore.entry({ listId: entry.listId, uuid: entry.uuid }).update(keys));
          },
          update: () => $q.resolve(),
          reset: () => {},
          focusMe: () => {},
        });
      },
  ),
);

/** Creates the directive of a control with the given template. The scope is ready before the template is linked. */
export const controlDirective = (templateUrl: string, connect: (place: ValueControlPlace) => void): angular.IDirective => ({
  restrict: 'E',
  scope: {},
  templateUrl,
  controller: inject(['$scope', '$element', '$attrs'], (scope, element, attributes) => {
    connect({ scope, element, attributes });
  }),
});
