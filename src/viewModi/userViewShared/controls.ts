/*
 * Registers two AngularJS components for the views over many lists: one opens or clears the filter
 * over virtual fields, the other offers a choice of options. Both read their bindings as
 * observables and expose factories that build a lazily loaded dialog. The plain values given to a
 * dialog are read when its factory is called, so they are those of that moment. The choice keeps
 * no selection of its own: it reports a pick through `onSelect`, and its text follows `selected$`.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import type { UserViewFilter, VirtualElement } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/** An option of `tavrinUserViewChoice`. A virtual field is an option too, and gets the icon of its type. */
export interface Choice {
  /**
   * Identifies the option in the dialog, so it has to be unique among the options.
   */
  key: string | number;
  name: string;
  iconClassNames?: string;
  /**
   * A key into `TavrinStore.getEcMap()`, which matters only if `iconClassNames` is not given.
   */
  elementcategory?: number;
}

interface FilterBindings {
  filterLogic: UserViewFilter;
  /**
   * Undefined means not loaded yet. An empty array counts as loaded, because `isLoaded$` only
   * checks for an array.
   */
  virtualElements$: ReadOnlyObservableValue<VirtualElement[] | undefined>;
  dockKey?: string;
}

interface ChoiceBindings {
  label: string;
  icon?: string;
  options$: ReadOnlyObservableValue<readonly Choice[] | undefined>;
  selected$: ReadOnlyObservableValue<Choice | null | undefined>;
  /** Shown after the option's name, for example a sort direction. */
  note$?: ReadOnlyObservableValue<string | undefined>;
  /**
   * If true, the dialog also allows no option to be chosen, and `onSelect` must then cope with
   * null.
   */
  nullable: boolean;
  /** Shows a row of the view settings if true, and otherwise a button for the navigation bar. */
  asRow: boolean;
  isOptionDisabled?(locals: { option: Choice }): boolean;
  onSelect(locals: { option: Choice | null }): void;
}

lazyModule('tavrin.viewModi.userViewShared')
  /** Opens and clears the filter over virtual fields. */
  .component('tavrinUserViewFilterButton', {
    templateUrl: '/lazy-modules/tavrin.viewModi.userViewShared/filter-button',
    controller: inject(
      ['$attrs', '$scope', 'tavgularComponentBindings', 'tavrinLazyLoad'],
      ($attrs, $scope, tavgularComponentBindings, tavrinLazyLoad) => {
        const { filterLogic, virtualElements$, dockKey } = tavgularComponentBindings<FilterBindings>($scope, $attrs, {
          filterLogic: '*',
          virtualElements$: '<',
          dockKey: '?@',
        });
        expose($scope, {
          isLoaded$: computed($scope, [virtualElements$], Array.isArray),
          isEmpty$: filterLogic.filterIsEmpty$,
          clearFilter: filterLogic.clearFilter,
          dockKey: dockKey ?? 'userAllViewFilterDialog',
          // The fields are passed as a snapshot, or as an empty array before they are loaded. The
          // filter tree is passed as the observable itself, which the dialog thus shares with
          // `filterLogic`.
          VirtualFilterDialog: () =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'VirtualFilterDialog',
            )({
              virtualElements: virtualElements$.getValue() ?? [],
              virtualFilterTree$: filterLogic.virtualFilterTree$,
            }),
        });
      },
    ),
  })

  /** Shows the selected option, such as a grouping or an order, and offers the others. */
  .component('tavrinUserViewChoice', {
    templateUrl: '/lazy-modules/tavrin.viewModi.userViewShared/choice',
    controller: inject(
      ['$attrs', '$scope', '$translate', 'CollectionService', 'TavrinStore', 'tavgularComponentBindings', 'tavrinLazyLoad'],
      ($attrs, $scope, $translate, CollectionService, TavrinStore, tavgularComponentBindings, tavrinLazyLoad) => {
        const given = tavgularComponentBindings<ChoiceBindings>($scope, $attrs, {
          label: '@',
          icon: '?@',
          options$: '$',
          selected$: '$',
          note$: '?$',
          nullable: '!',
          asRow: '!',
          isOptionDisabled: '?&',
          onSelect: '&',
        });
        const title = $translate.instant(given.label);
        function getIconClassNamesForOption({ iconClassNames, elementcategory }: Choice) {
          const category = TavrinStore.getEcMap()[elementcategory as number];
          // Explicit class names win over the icon of the category. An option with neither has no
          // icon.
          return iconClassNames ?? (category && CollectionService.getIconClassNamesForElementcategory(category));
        }

        expose($scope, {
          title,
          icon: given.icon,
          asRow: given.asRow,
          text$: computed($scope, [given.selected$, ...(given.note$ ? [given.note$] : [])], () => {
            const name = given.selected$.getValue()?.name;
            // Without a selection, a row says so, since its title is exposed separately, while a
            // button falls back to its title.
            if (name === undefined) return given.asRow ? $translate.instant('NO_SELECTION') : title;
            // A missing or empty note leaves no stray comma: "Date" with the note "ascending"
            // gives "Date, ascending", and without a note just "Date".
            return [name, given.note$?.getValue()].filter(Boolean).join(', ');
          }),
          getDialog: () =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )<Choice>({
              title,
              key: 'key',
              displayKey: 'name',
              options: given.options$.getValue() ?? [],
              initialOption: given.selected$.getValue(),
              nullable: given.nullable,
              submitOnSelect: true,
              getIconClassNamesForOption,
              // The binding takes its arguments as an object of named locals. If it is not given,
              // the result is undefined, which becomes false, so no option is disabled.
              isOptionDisabled: (option) => Boolean(given.isOptionDisabled?.({ option })),
            }),
          select: (option: Choice | null) => given.onSelect({ option }),
        });
      },
    ),
  });
