/*
 * Registers a component that hands the tile picker one `choice` object with whatever is specific
 * to a single list: loading, current selection, grouping, creating and selecting. Selecting only
 * dispatches an update to the store. The marked tile follows from the subscription to the list's
 * model, so `select` never sets `selectedId$` itself.
 */
import { groupBy } from 'lodash-es';
import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { backgroundTypes } from '../../../shared/constants/backgrounds';
import type { List } from '../../../shared/records';
import type { BackgroundChoice } from './tavrinBackgroundTiles.dialogs';

/** Lets the user select a background for a list. */
lazyModule('tavrin.dialogs').component('tavrinSelectTheme', {
  template: '<tavrin-background-tiles choice="choice"></tavrin-background-tiles>',
  controller: inject(
    ['$scope', '$attrs', '$translate', 'BackgroundsService', 'TavrinStore', 'tavgularComponentBindings'],
    ($scope, $attrs, $translate, BackgroundsService, TavrinStore, tavgularComponentBindings) => {
      // Read once when the controller starts, so `listId` stays fixed for this instance. Later
      // values of `backgroundId` arrive through the subscription below.
      const { id: listId, backgroundId } = tavgularComponentBindings<{ list: List }>($scope, $attrs, { list: '*' }).list;
      const model = TavrinStore.list({ id: listId });

      const choice: BackgroundChoice = {
        load: () => model.loadBackgrounds(),
        selectedId$: $scope.setupObservableValue<number | null>((selected$) => {
          selected$.setValue(backgroundId);
          return model.subscribe((list) => selected$.setValue(list.backgroundId), { catchUp: true });
        }),
        group$: (backgrounds$) =>
          computed($scope, [backgrounds$], (backgrounds) => {
            const byType = groupBy(backgrounds, 'type');
            // `BACKGROUND_TYPES` sets the order of the groups, and types without backgrounds are
            // dropped. If it lists A, B and C and only C and A were loaded, the groups are A, C.
            return BackgroundsService.BACKGROUND_TYPES.flatMap(({ id, translateId }) =>
              byType[id] ? [{ id, name: $translate.instant(translateId), backgrounds: byType[id] }] : [],
            );
          }),
        ownType: backgroundTypes.LIST_IMAGE,
        ownHaveThemes: true,
        create: (background) => BackgroundsService.createListBackground({ listId, background }),
        select: ({ id }) => TavrinStore.dispatch(model.updateBackground({ backgroundId: id })),
      };
      expose($scope, { choice });
    },
  ),
});
