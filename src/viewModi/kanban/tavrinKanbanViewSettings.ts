/*
 * Supplies the settings panel of the board and the dialogs behind it. The names on display are
 * computed from the settings and the fields, so they follow a change of either. Each dialog is
 * built on demand from the values current at that moment, and the functions here only return it;
 * saving is left to viewSettingsHandler, which is passed to the template. The aggregation dialog
 * is a separate factory because the cell header opens it too.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement } from '../../shared/records';
import { COUNT } from '../../shared/utils/views/boards';
import type { ViewModel } from '../../workspaces/contracts';
import { findByShortId, getAggregationCategories, getGroupingCategories } from './boardSettings';
import type { Axis, KanbanViewSettings, ViewSettingsHandler } from './contracts';

interface Bindings {
  view: ViewModel;
  viewSettingsHandler: ViewSettingsHandler;
  list$: ReadOnlyObservableValue<List>;
  listElements$: ReadOnlyObservableValue<ListElement[]>;
  settings$: ReadOnlyObservableValue<KanbanViewSettings>;
}

lazyModule('tavrin.viewModi.kanban')
  .factory(
    'KanbanAggregationSelectDialog',
    inject(
      ['$translate', 'SelectOrCreateElementDialog', 'TavrinStore'],
      ($translate, SelectOrCreateElementDialog, TavrinStore) =>
        ({ list, elements, aggregateBy, nullable }) => {
          // Limits the choice to the fields that can be aggregated.
          const validElementcategories = getAggregationCategories(TavrinStore.getEcMap());
          // Counting is not a field, so it is dressed up as one. COUNT serves as its shortId,
          // which lets it be found and selected like the others, and it borrows the first valid
          // category so that it belongs to one the dialog is told to accept.
          const countOption = {
            uuid: 'count-aggregation-option',
            shortId: COUNT,
            name: $translate.instant('KANBAN_VIEW.VIEW_SETTINGS.COUNT_OPTION'),
            elementcategory: validElementcategories[0]?.id,
          };
          const options = [countOption, ...elements];
          // The settings store a shortId while the dialog expects a uuid, hence the lookup. If
          // nothing matches, no option is preselected. Only an explicit false turns nullable off;
          // leaving it out means true.
          return SelectOrCreateElementDialog({
            list,
            elements: options,
            selectedElementUUID: options.find(({ shortId }) => shortId === aggregateBy)?.uuid,
            validElementcategories,
            dialogTitleTranslateId: 'KANBAN_VIEW.VIEW_SETTINGS.CHOOSE_AGGREGATION',
            createElementTranslateId: 'KANBAN_VIEW.VIEW_SETTINGS.CREATE_ELEMENT',
            nullable: nullable !== false,
            nullableTranslateId: 'KANBAN_VIEW.VIEW_SETTINGS.NONE',
          });
        },
    ),
  )

  /** Shows the settings of the board in the view settings dialog. */
  .component('tavrinKanbanViewSettings', {
    templateUrl: '/lazy-modules/tavrin.viewModi.kanban/kanban-view-settings',
    controller: inject(
      ['$attrs', '$injector', '$scope', '$translate', 'SelectOrCreateElementDialog', 'TavrinStore', 'tavgularComponentBindings'],
      ($attrs, $injector, $scope, $translate, SelectOrCreateElementDialog, TavrinStore, tavgularComponentBindings) => {
        const { view, viewSettingsHandler, list$, listElements$, settings$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
          view: '*',
          viewSettingsHandler: '*',
          list$: '<',
          listElements$: '<',
          settings$: '<',
        });
        const categories = TavrinStore.getEcMap();
        const text = (id: string) => $translate.instant(`KANBAN_VIEW.VIEW_SETTINGS.${id}`);
        // COUNT is checked first because no field carries it. An unset key and a field that no
        // longer exists both end up as the text for none.
        const nameOf = (key: 'sortByX' | 'sortByY' | 'aggregateBy') =>
          computed($scope, [settings$, listElements$], (settings, listElements) =>
            settings[key] === COUNT ? text('COUNT_OPTION') : (findByShortId(listElements, settings[key])?.name ?? text('NONE')),
          );
        const getTitleForSortingDirection = (direction: string) => $translate.instant(`TABLE_VIEW.SORT_DIRECTIONS.${direction}`);

        // A field whose category is unknown is included in numberOfValidBadgeElements$, since only
        // categories marked as static are left out.
        expose($scope, {
          view,
          viewSettingsHandler,
          getTitleForSortingDirection,
          columnFieldName$: nameOf('sortByX'),
          sectionFieldName$: nameOf('sortByY'),
          aggregationName$: nameOf('aggregateBy'),
          sortingListElement$: viewSettingsHandler.sortingListElement$,
          sortingDirection$: viewSettingsHandler.sortingDirection$,
          numberOfValidBadgeElements$: computed(
            $scope,
            [listElements$],
            (listElements) => listElements.filter(({ elementcategory }) => !categories[elementcategory]?.isStatic).length,
          ),

          // The field of the columns is not offered for the sections: with sortByX 'a' and the
          // fields a, b and c, the y axis offers b and c. The x axis offers all three, and
          // selectKanbanListElement clears the section if its field is chosen there. Only sections
          // can be set to none, as the board needs a field for its columns.
          getGroupingDialog(axis: Axis) {
            const { sortByX, sortByY } = settings$.getValue();
            const elements = listElements$.getValue().filter(({ shortId }) => axis === 'x' || shortId !== sortByX);
            return SelectOrCreateElementDialog({
              list: list$.getValue(),
              elements,
              validElementcategories: getGroupingCategories(categories),
              selectedElementUUID: findByShortId(elements, axis === 'x' ? sortByX : sortByY)?.uuid,
              dialogTitle: text(axis === 'x' ? 'COLUMNS' : 'SECTIONS'),
              createElementTranslateId: 'KANBAN_VIEW.VIEW_SETTINGS.CREATE_ELEMENT',
              nullable: axis === 'y',
              nullableTranslateId: 'KANBAN_VIEW.VIEW_SETTINGS.NONE',
            });
          },
          // Accepts fields of every category, but none can be created here. Choosing none is
          // labelled as the manual order.
          getSortingDialog: () =>
            SelectOrCreateElementDialog({
              list: list$.getValue(),
              elements: listElements$.getValue(),
              validElementcategories: Object.values(categories),
              selectedElementUUID: viewSettingsHandler.sortingListElement$.getValue()?.uuid,
              dialogTitle: text('ORDER'),
              showCreateElementOption: false,
              nullable: true,
              nullableTranslateId: 'KANBAN_VIEW.VIEW_SETTINGS.MANUAL_ORDER',
            }),
          // The dialog belongs to a module that is loaded on demand. The options are plain
          // strings, so String is enough to make their keys.
          getDirectionDialog: () =>
            $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog')({
              title: text('DIRECTION'),
              options: ['ASC', 'DESC'],
              initialOption: viewSettingsHandler.sortingDirection$.getValue(),
              getKeyForOption: String,
              // The option is converted because the translation key is built from a string.
              getTitleForOption: (direction) => getTitleForSortingDirection(String(direction)),
              submitOnSelect: true,
            }),
          // Leaves out nullable, so the aggregation can be switched off here.
          getAggregationDialog: () =>
            $injector.get('KanbanAggregationSelectDialog')({
              list: list$.getValue(),
              elements: listElements$.getValue(),
              aggregateBy: settings$.getValue().aggregateBy,
            }),
        });
      },
    ),
  });
