/*
 * Registers the settings editors of fields that refer to entries of a list and of subentries
 * fields. Both connect the scope to the edited field first and then write the user's choices
 * straight into its elementData. The references editor keeps the selected list in an observable,
 * and each change of it updates the stored UUID and the parameters for displaying entries.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';
import { settingsDirective } from './settingsEditor';

/** Settings of fields that refer to other entries. */
lazyModule('tavrin.controls.settings')
  .directive(
    'kelbroUiReferencesSettings',
    inject(
      ['appConfig', 'connectSettingsEditor', 'SharedAppLogic', 'WorkspacesAndListsLiveCache'],
      (appConfig, connectSettingsEditor, SharedAppLogic, WorkspacesAndListsLiveCache) =>
        settingsDirective('/lazy-modules/tavrin.controls.settings/references_settings', (scope, attributes) => {
          const editor = connectSettingsEditor(scope, attributes);
          const { elementData } = editor.element;
          editor.addSwitches({ multiple: true, allowSearch: true, allowCreation: true });

          const lists = WorkspacesAndListsLiveCache.allLists$.getValue();
          // The default replaces only undefined. A stored null stays null and selects the list of
          // the field itself, whose UUID is then written back at once.
          const { childListUUID = elementData.childList?.uuid } = elementData;
          const selectedChildList$ = ObservableValue<List | null>(
            childListUUID ? (lists.find(({ uuid }) => uuid === childListUUID) ?? null) : editor.list,
          );
          const follow = (list: List | null) => {
            elementData.childListUUID = list?.uuid ?? null;
          };
          // keep the referenced list if the user cannot access it
          if (selectedChildList$.getValue() || !childListUUID) follow(selectedChildList$.getValue());
          // Later selections reach the field only through this listener, so selectChildList just
          // sets the observable.
          onScopeEnd(scope, selectedChildList$.onChange(follow));

          expose(editor, {
            selectedChildList$,
            entryInterpolateParamsForChildList$: computed(scope, [selectedChildList$], (list) =>
              SharedAppLogic.getEntryInterpolateParamsForList(list),
            ),
            SelectListDialog: () => appConfig.getInContext('SelectListDialog')?.({ selectedList: selectedChildList$.getValue() }),
            // Null, as from an empty selection, leaves the current list in place.
            selectChildList: (list: List | null) => list && selectedChildList$.setValue(list),
          });
        }),
    ),
  )

  .directive(
    'kelbroUiSubentriesSettings',
    inject(['connectSettingsEditor', 'SharedAppLogic'], (connectSettingsEditor, SharedAppLogic) =>
      settingsDirective('/lazy-modules/tavrin.controls.settings/subentries_settings', (scope, attributes) => {
        const editor = connectSettingsEditor(scope, attributes);
        const { hasMirror } = editor.addSwitches({ showPath: true, hasMirror: false });
        // The mirror can be chosen only while the field is being added. The toggle checks this
        // again, so it holds even if the template calls it.
        const shouldHasMirrorToggleBeDisabled = editor.modus !== 'add';
        expose(editor, {
          entryInterpolateParams: SharedAppLogic.getEntryInterpolateParamsForList(editor.list),
          shouldHasMirrorToggleBeDisabled,
          toggleHasMirror() {
            if (!shouldHasMirrorToggleBeDisabled) hasMirror.toggle();
          },
        });
      }),
    ),
  );
