import type { ReadOnlyObservableValue, TavgularBindingConfig } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import type { ControlOptions, ValueControlScope } from '../../entries/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement, ListEntry } from '../../shared/records';

/** The scope of a control in the details of an entry, with what every control is given. */
export interface ValueControl extends ValueControlScope {
  list$: ReadOnlyObservableValue<List>;
  listElement$: ReadOnlyObservableValue<ListElement>;
  /** Follows the stored entry, also during an edit. */
  listEntry$: ReadOnlyObservableValue<ListEntry>;
  /** The user may change entries of the list, and this one is not archived. */
  canEdit$: ReadOnlyObservableValue<boolean>;
  /** The value of the field under one of its suffixes, as the user has saved it last; null when there is none. */
  getStored(suffix: string): any;
  /** Stores values by suffix. */
  save(values: Record<string, unknown>): angular.IPromise<unknown>;
}

export type ConnectValueControl = (
  place: { scope: angular.IScope; element: JQLite; attributes: angular.IAttributes },
  options?: Partial<ControlOptions>,
  bindings?: TavgularBindingConfig,
) => ValueControl;

declare module '../../framework/injectables' {
  interface Injectables {
    connectValueControl: ConnectValueControl;
  }
}

/** How every control begins: its bindings, its mode, and that it does nothing where it has nothing to do. */
lazyModule('tavrin.controls.values').factory(
  'connectValueControl',
  inject(
    ['$q', 'EntryServiceArrowNavigation', 'TavrinStore', 'tavgularComponentBindings'],
    ($q, EntryServiceArrowNavigation, TavrinStore, tavgularComponentBindings): ConnectValueControl =>
      ({ scope, element, attributes }, options, bindings) => {
        const control = scope as ValueControl;
        expose(control, tavgularComponentBindings(scope, attributes, { list$: '$', listElement$: '$', listEntry$: '$', ...bindings }));
        EntryServiceArrowNavigation.initControl(scope, element, options);

        const { id: listId, workspaceId } = control.list$.getValue();
        const isPermitted$ = control.setupObservableValue<boolean>(
          TavrinStore.currentUser().setupObservablePermissions({ listId, workspaceId, permissions: ['updateListEntries'] }),
        );
        return Object.assign(control, {
          canEdit$: computed(
            control,
            [isPermitted$, control.listEntry$],
            (isPermitted, { deprecated_at }) => Boolean(isPermitted) && !deprecated_at,
          ),
          getStored: (suffix: string) =>
            (TavrinStore.withOwnChanges(control.listEntry$.getValue()) as any)[`${control.listElement$.getValue().uuid}_${suffix}`] ?? null,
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

/** The directive of a control, in the template with that key. The scope is ready before anything of the template is linked. */
export const controlDirective = (
  templateUrl: string,
  connect: (place: Parameters<ConnectValueControl>[0]) => void,
): angular.IDirective => ({
  restrict: 'E',
  scope: {},
  templateUrl,
  controller: inject(['$scope', '$element', '$attrs'], (scope, element, attributes) => {
    connect({ scope, element, attributes });
  }),
});
