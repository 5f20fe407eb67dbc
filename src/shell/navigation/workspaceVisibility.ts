/*
 * Keeps a map from workspace id to a boolean in an observable and mirrors it in local storage.
 * Storage is read once, when the factory runs; afterwards each change of the map is written back,
 * so toggling and signing out only set a new map.
 */
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { WorkspaceVisibility } from '../contracts';

type Visibility = Readonly<Record<number, boolean>>;

const storageKey = 'tavrin-navigation-workspace-visibility';

/** Stores which workspaces are collapsed in the navigation, in this browser until the user signs out. */
module('kelbro').factory(
  'workspaceVisibility',
  inject(['$rootScope', 'LocalStorageService'], ($rootScope, LocalStorageService): WorkspaceVisibility => {
    function read(): Visibility {
      const stored = LocalStorageService.getItem(storageKey);
      if (!stored) return {};
      try {
        return JSON.parse(stored) ?? {};
      } catch (error) {
        console.error('workspaceVisibility Error', error);
        // Without this, the same unreadable text would fail again at the next start.
        LocalStorageService.removeItem(storageKey);
        return {};
      }
    }

    const map$ = ObservableValue<Visibility>(read());
    map$.onChange((map) => LocalStorageService.setItem(storageKey, JSON.stringify(map)));
    $rootScope.$on('tavrin-user-logged-out', () => map$.setValue({}));

    // Only a stored false counts as collapsed. Workspace 7 without an entry is open, so its first
    // toggle stores false and the second true.
    const get: WorkspaceVisibility['get'] = ({ id, map }) => (map ?? map$.getValue())?.[id] !== false;
    return {
      map$: map$.readOnly(),
      get,
      toggle({ id, event }) {
        // the click was for a button in the header
        if ((event as Event | undefined)?.defaultPrevented || (event as JQuery.TriggeredEvent | undefined)?.isDefaultPrevented?.()) return;
        map$.setValue({ ...map$.getValue(), [id]: !get({ id }) });
      },
    };
  }),
);
