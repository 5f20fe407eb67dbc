/*
 * Has the server convert the stored map, and then opens the view that it returns. The request runs
 * inside the dialog's close handler, so the dialog resolves only with a converted view. Other code
 * can ask `isMigrating` whether to hold back its own reloads in the meantime.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { type Injector, inject } from '../../framework/injectables';
import type { ListElement, View } from '../../shared/records';
import type { ViewModel, ViewSettings } from '../../workspaces/contracts';

export interface MindmapViewSettings extends ViewSettings {
  selectedHierarchyListElementId?: number;
}

interface Options {
  $injector: Injector;
  listId: number;
  view: ViewModel;
  field: ListElement;
  /** Saves pending changes, since the server converts the stored map. */
  flushMap(): Promise<void>;
}

/** Lets the server convert the map into one of the current kind, and opens that. */
export function makeMigration({ $injector, listId, view, field, flushMap }: Options) {
  const TavrinStore = $injector.get('TavrinStore');
  let isMigrating = false;

  async function migrate(): Promise<View | undefined> {
    // Set before the flush, so that the whole process is covered. It stays set after a success,
    // because the page then moves on to the new view, and is reset only after a failure.
    isMigrating = true;
    try {
      await flushMap();
      const response: { mindmapView: View } = await TavrinStore.dispatch(
        TavrinStore.listView({ listId, uuid: view.uuid }).migrateMindmap(),
        { addToUndoStack: false },
      );
      return response.mindmapView;
    } catch (error) {
      // The store reports the failure, and the user can try again.
      console.warn('The mind map could not be migrated.', error);
      isMigrating = false;
      return undefined;
    }
  }

  async function migrateToV2() {
    // The view may be showing a field that it merely fell back to. Its id is saved first, because
    // the request names only the list and the view.
    if (!view.getSettings<MindmapViewSettings>().selectedHierarchyListElementId) {
      view.extendSettings<MindmapViewSettings>({ selectedHierarchyListElementId: field.id });
      await view.save();
    }
    const dialog = $injector.get('TavrinUiDialogService').createDialog<View>({
      listId,
      templateUrl: '/lazy-modules/tavrin.viewModi.mindmap/mindmap-view-migration-dialog',
      controller: inject(['$dialog'], ($dialog) => {
        $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
          if (isCancel) return reject();
          const migrated = await migrate();
          // After a failure `migrated` is undefined and neither callback is called, so the attempt
          // to close stays unsettled.
          if (migrated) resolve(migrated);
        });
      }),
    });
    const migrated = await ignoreCancel(dialog.open());
    if (migrated) await $injector.get('TavrinUrlService').goToViewState({ viewShortId: migrated.shortId });
  }

  return { migrateToV2, isMigrating: () => isMigrating };
}
