/*
 * Sets up the view's controller: it picks the Hierarchy field that holds the map, creates the host
 * that draws and saves it, and exposes state, actions and dialogs to the template. Changes to the
 * field flow from `listElements$` into the host, which also takes the user's edits. The field is
 * chosen once and stays fixed for the life of the component. Choosing another one therefore saves
 * everything and reloads the page, instead of swapping the map in place.
 */
import { followRight } from '../../binding/followRight';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { computed, expose, followResource, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import type { ViewModel } from '../../workspaces/contracts';
import { followUnconnectedCount } from '../entryData/unconnectedCount';
import { MindmapViewExportDialog } from './exportDialog';
import { makeMapHost } from './mapHost';
import { type MindmapViewSettings, makeMigration } from './migration';
import { makeShortcuts } from './shortcuts';
import { MindmapViewUnconnectedEntriesDialog } from './unconnectedEntriesDialog';
import { makeZoomHandler } from './zoom';

interface Bindings {
  list: List;
  listElements: ListElement[];
  view: ViewModel;
  filter?: ListFilter | null;
}

/** The legacy mind map: a free-form map of entries, stored as one document in a Hierarchy field. Users can no longer create it. */
lazyModule('tavrin.viewModi.mindmap').component('tavrinMindmapView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.mindmap/mindmap-view',
  controller: inject(
    ['$attrs', '$element', '$injector', '$scope', 'TavrinStore', 'tavgularComponentBindings'],
    ($attrs, $element, $injector, $scope, TavrinStore, tavgularComponentBindings) => {
      const given = tavgularComponentBindings<Bindings>($scope, $attrs, { list: '*', filter: '*', listElements: '*', view: '*' });
      const { list, view, filter } = given;
      const listId = list.id;
      const ecMap = TavrinStore.getEcMap();
      const list$ = followResource($scope, TavrinStore.list({ id: listId }), list);
      const listElements$ = followResource($scope, TavrinStore.elements({ listId }), given.listElements, ({ elements }) => elements);
      // The map is stored in its field, so the server rejects a save by users who may not change fields.
      const mayEdit$ = followRight($scope, TavrinStore, list, 'updateListEntries', 'updateListElements');
      const mayAdd$ = followRight($scope, TavrinStore, list, 'createListEntries', 'updateListElements');
      const maySaveView$ = followRight($scope, TavrinStore, list, 'updateListViews');

      const validHierarchyElementcategories = Object.values(ecMap).filter(({ name }) => name === 'Hierarchy');
      // A category that is missing from `ecMap` counts as static too, because only an explicit
      // false makes an element non-static. Such an element is neither shown on the cards nor
      // counted for them.
      const isStatic = ({ elementcategory }: ListElement) => ecMap[elementcategory]?.isStatic !== false;
      // Prefers the field from the view's settings, and otherwise takes the first Hierarchy field.
      // With fields 4 and 9, a setting of 9 gives 9, while a setting of 7, whose field is gone,
      // gives 4. The result is undefined if the list has no such field.
      function findField(): ListElement | undefined {
        const fields = listElements$.getValue().filter((element) => getElementCategoryName(element, ecMap) === 'Hierarchy');
        return fields.find(({ id }) => id === view.getSettings<MindmapViewSettings>().selectedHierarchyListElementId) ?? fields[0];
      }
      // Later calls of `findField` are compared with this one to notice that another field has
      // been chosen.
      const field = findField();
      // The list page asks the user for a field instead of showing this view.
      if (!field) throw new Error('No hierarchy element found.');

      const { model$: zoomFactor$, badgeConfig$, ...zoomHandler } = makeZoomHandler($scope, view, maySaveView$.getValue);
      // The host gets the getter rather than a value, so that a change of rights takes effect
      // without creating the host again.
      const host = makeMapHost({ $injector, scope: $scope, list$, field, filter, zoomFactor$, mayEdit: mayEdit$.getValue });
      const { migrateToV2, isMigrating } = makeMigration({ $injector, listId, view, field, flushMap: host.flush });
      // Leaves out the map's own field, which would otherwise appear on every card of that map.
      const splitElementsFilter = (listElement: ListElement) => !isStatic(listElement) && listElement.id !== field.id;

      let isReloading = false;
      async function rerenderForOtherField() {
        const chosen = findField();
        // Runs after any change to the view or the fields, so it usually has nothing to do.
        // `isReloading` is never reset, because the page is about to be replaced. It stops a
        // second reload when another change arrives during the awaits below, for instance the one
        // caused by saving the view.
        if (!chosen || chosen.id === field?.id || isMigrating() || isReloading) return;
        isReloading = true;
        // Pending edits still belong to the old field, so they are written before the page leaves
        // it.
        await host.flush();
        // Save first, because the reloaded page reads the view from the store.
        await view.save();
        await $injector.get('TavrinUrlService').goToViewState({ options: { reload: true } });
      }
      function onFieldsChanged(listElements: ListElement[]) {
        // Nothing is found if the field has been deleted. The host is then not told, and the call
        // at the end switches to another Hierarchy field if there is one.
        const changed = listElements.find(({ id }) => id === field?.id);
        if (changed) host.onFieldChanged(changed);
        // The cards show the list's fields, so a change to any field can alter their size and move
        // the ends of the connectors.
        host.redrawConnectorsSoon();
        void rerenderForOtherField();
      }
      // Wait until the template is in the page.
      const timer = setTimeout(() => void host.load());
      // The timer is cleared as well, since a view that closes at once must not load its map
      // afterwards.
      onScopeEnd(
        $scope,
        () => clearTimeout(timer),
        listElements$.onChange(onFieldsChanged),
        view.onChange(() => void rerenderForOtherField()),
        badgeConfig$.onChange(host.redrawConnectorsSoon),
      );
      // Keeps the browser from starting its native drag of images and links, which would interfere
      // with dragging nodes.
      $element.on('dragstart', (event) => event.preventDefault());

      // Besides the template, the markup in nodeCards.ts reads names such as `list$`,
      // `badgeConfig$`, `splitElementsFilter`, `mayEdit$` and `clearMindmap` from the scope. They
      // stand in strings there, so the type checker does not notice when one is renamed.
      expose($scope, {
        view,
        list$,
        state$: host.state$,
        history$: host.history$,
        mayEdit$,
        mayAdd$,
        mayMigrate$: followRight($scope, TavrinStore, list, 'createListElements'),
        zoomFactor$,
        zoomPercent$: computed($scope, [zoomFactor$], (factor) => Math.round(100 * factor)),
        zoomHandler,
        badgeConfig$,
        splitElementsFilter,
        migrateToV2,
        entryWords: $injector.get('SharedAppLogic').getEntryInterpolateParamsForList(list),
        fieldName$: computed($scope, [listElements$], () => findField()?.name),
        numberOfValidBadgeElements$: computed(
          $scope,
          [listElements$],
          (elements) => elements.filter((element) => !isStatic(element)).length,
        ),
        // The map is looked up on each click, because it does not exist before the host has loaded
        // it.
        undo: () => host.getMap()?.undo(),
        redo: () => host.getMap()?.redo(),
        // Passes no entry, unlike a drop on the initial dropzone, which hands over the dropped
        // one.
        createRootNode: () => host.createRootNode(),
        clearMindmap: host.clearMindmap,
        isOnMobile: $injector.get('tavrinIsOnMobile'),
        onShortcut: makeShortcuts({
          $injector,
          scope: $scope,
          zoomHandler,
          selection: host.selection,
          getMap: host.getMap,
          getHistory: host.history$.getValue,
          confirmRemoval: host.confirmRemoval,
          mayEdit: mayEdit$.getValue,
          mayAdd: mayAdd$.getValue,
        }),

        openExportModal() {
          // There may be no image to export, and then no dialog opens. The file takes the list's
          // current name, so a list called 'Plan' gives 'Plan.png'.
          const image = host.exportImage();
          if (image) void ignoreCancel(MindmapViewExportDialog($injector, { ...image, filename: `${list$.getValue().name}.png` }).open());
        },
        unconnectedCount$: followUnconnectedCount({
          scope: $scope,
          TavrinStore,
          listId,
          // The filter is empty on purpose: the count covers the whole list except for the entries
          // on the map, whatever filter the view has. The connected entries are read anew for each
          // count.
          count: (entries) =>
            entries.loadAggregationsForTableView({ filter: {}, excludeListEntryUUIDs: host.getConnectedListEntryUuids() }),
          sources: [listElements$, host.history$, host.state$],
        }),
        getUnconnectedEntriesDialog: () =>
          MindmapViewUnconnectedEntriesDialog({
            $injector,
            list,
            splitElementsFilter,
            mayEdit: mayEdit$.getValue,
            getConnectedListEntryUuids: host.getConnectedListEntryUuids,
            // On an empty map the dropped entry becomes the root. Anywhere else it is added below
            // the node that it was dropped on.
            onListEntryDropped: ({ listEntry, targetElement, targetIsInitialDropzone }) =>
              targetIsInitialDropzone ? host.createRootNode(listEntry) : host.addEntryBelow(targetElement, listEntry),
          }),
        getHierarchyFieldDialog: () =>
          $injector.get('SelectOrCreateElementDialog')({
            list: list$.getValue(),
            elements: listElements$.getValue(),
            validElementcategories: validHierarchyElementcategories,
            selectedElementUUID: field.uuid,
            dialogTitleTranslateId: 'MINDMAP_VIEW.LEGACY.FIELD',
            // A new field takes the first Hierarchy category found, and the generator also
            // receives the list's current fields.
            createElement() {
              const values = { elementcategory: validHierarchyElementcategories[0], listElements: listElements$.getValue() };
              return TavrinStore.dispatch(
                TavrinStore.elements({ listId }).create($injector.get('ListElementGenerator').createListElementFor(values)),
                // The view's setting needs the field's id.
                { waitForServerResponse: true },
              );
            },
          }),
        // Only stores the choice. The switch itself is left to `rerenderForOtherField`, which runs
        // when the view changes and does nothing if the same field was chosen again.
        setSelectedHierarchyListElement({ id }: ListElement) {
          view.extendSettings<MindmapViewSettings>({ selectedHierarchyListElementId: id });
          void view.save();
        },
      });
    },
  ),
});
