/*
 * Decides whether a field may be removed from its list and carries out the removal. One function,
 * getReasonToKeep, feeds both the displayed explanation and the check before removal, so the two
 * cannot disagree. The reason is recomputed from the list and the field, and the caller's callback
 * runs after a successful removal.
 */
import type { ReadOnlyObservableValue } from '../binding/contracts';
import { computed, expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { List, ListElement } from '../shared/records';
import { archiveField } from './archiveField';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  listElement$: ReadOnlyObservableValue<ListElement>;
  onDeprecate?: () => void;
}

/** A row that removes a field from its list, or explains why the field cannot be removed. */
module('kelbro.utils').component('tavrinDeprecateListElementRow', {
  templateUrl: '/templates/binding/tavrin-deprecate-list-element-row',
  controller: inject(
    ['$attrs', '$injector', '$scope', '$translate', 'TavrinStore', 'appConfig', 'tavgularComponentBindings', 'utils'],
    ($attrs, $injector, $scope, $translate, TavrinStore, appConfig, tavgularComponentBindings, utils) => {
      const { list$, listElement$, onDeprecate } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        list$: '<',
        listElement$: '<',
        onDeprecate: '?&',
      });

      // The helper is given this one field, so a match means that the field itself supplies the
      // task data. Without a result the comparison is with undefined and gives false.
      function isTaskField(list: List, listElement: ListElement) {
        const elementcategories = Object.values(TavrinStore.getEcMap());
        return utils.getTaskData({ list, listElements: [listElement], elementcategories })?.listElement.uuid === listElement.uuid;
      }

      // The first matching reason wins, so a primary field that is also a task field is reported
      // as primary. Null means that the field can be removed.
      function getReasonToKeep(list: List, listElement: ListElement): string | null {
        if (listElement.isPrimary) return $translate.instant('DETAILS_VIEW.CANNOT_DELETE_PRIMARY_ELEMENT');
        if (TavrinStore.getEcMap()[listElement.elementcategory]?.isStatic) {
          return $translate.instant('DETAILS_VIEW.CANNOT_DELETE_STATIC_ELEMENT');
        }
        if (isTaskField(list, listElement)) return $translate.instant('DETAILS_VIEW.CANNOT_DELETE_TASK_CATEGORY_ELEMENT');
        // Only an explicit false blocks the removal; undefined leaves it allowed.
        if (appConfig.get('canListElementBeDeprecated')({ listElement }) === false) {
          const app = $injector.get('SharedAppLogic').getCurrentAppShortName();
          return $translate.instant('ELEMENT_CANNOT_BE_DEPRECATED_BECAUSE_OF_APP', { app });
        }
        return null;
      }
      const canListElementBeDeprecated = (listElement: ListElement) => getReasonToKeep(list$.getValue(), listElement) === null;

      expose($scope, {
        list$,
        listElement$,
        reasonToKeep$: computed($scope, [list$, listElement$], getReasonToKeep),
        canListElementBeDeprecated,

        // The reason is worked out again at the time of the call, so a removal that the template
        // should not have offered still does nothing.
        async deprecateListElement(listElement: ListElement) {
          if (!canListElementBeDeprecated(listElement)) return;
          if (await archiveField($injector, listElement)) onDeprecate?.();
        },
      });
    },
  ),
});
