/*
 * Lets the user choose which virtual elements appear in an export, and delivers the resulting PDF
 * as a download or to the printer. The choice is stored as the keys of the hidden elements. An
 * export translates these for each list into the concrete elements to leave out, then hands the
 * finished blob to the file service. Both kinds of delivery share the choice, but each has its own
 * progress state.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { startAttempt } from '../../binding/failureToast';
import { isCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import type { GroupedListEntriesApi } from '../../entries/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ViewModel } from '../../workspaces/contracts';
import type { VirtualElement } from '../contracts';

interface Bindings {
  view$: ReadOnlyObservableValue<ViewModel>;
  virtualElements$: ReadOnlyObservableValue<VirtualElement[] | undefined>;
  getGroupedListEntriesApi(): GroupedListEntriesApi;
}

/** A section of the view settings that exports the entries of a view over many lists as a PDF file, or prints them. */
lazyModule('tavrin.dialogs').component('tavrinUserViewExportSection', {
  templateUrl: '/templates/viewModi/tavrin-user-view-export-section',
  controller: inject(
    ['$attrs', '$injector', '$scope', '$translate', 'VirtualElementsService', 'tavgularComponentBindings', 'tavrinLazyLoad'],
    ($attrs, $injector, $scope, $translate, VirtualElementsService, tavgularComponentBindings, tavrinLazyLoad) => {
      const { view$, virtualElements$, getGroupedListEntriesApi } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        view$: '<',
        virtualElements$: '<',
        getGroupedListEntriesApi: '&',
      });
      // Holds the hidden keys and not the shown ones, so that an element added later is shown
      // until the user hides it.
      const hiddenKeys$ = ObservableValue<string[]>([]);
      const getElements = () => virtualElements$.getValue() ?? [];
      const isHidden = ({ key }: VirtualElement) => hiddenKeys$.getValue().includes(key);
      const getShown = () => getElements().filter((element) => !isHidden(element));

      // Each call creates its own `inProgress$`, so a running download does not block printing.
      function makeExport(deliver: 'downloadBlob' | 'printBlob') {
        const inProgress$ = ObservableValue(false);
        async function run() {
          // Ignores further clicks until the current run has ended.
          if (inProgress$.getValue()) return;
          const tellFailure = startAttempt($injector, { textId: 'USER_VIEWS.EXPORT_FAILED' });
          inProgress$.setValue(true);
          try {
            const title = view$.getValue().name;
            // Determined once before the export starts, so that a change of the choice during the
            // export does not give lists different columns.
            const hidden = getElements().filter(isHidden);
            const blob = await getGroupedListEntriesApi().exportAsPDF({
              title,
              filterListElements({ list, listElements }) {
                // A list may have no counterpart for a virtual element. The result is then
                // undefined, which equals no uuid and thus hides nothing.
                const uuids = hidden.map(
                  (virtualElement) => VirtualElementsService.concretizeVirtualElement({ list, listElements, virtualElement })?.uuid,
                );
                return listElements.filter(({ uuid }) => !uuids.includes(uuid));
              },
            });
            await $injector.get('TavrinFileService')[deliver]({ blob, filename: `${title}.pdf` });
          } catch (error) {
            // the phone app has told the user that it could not save the file
            if (isCancel(error)) return;
            console.error('The view could not be exported.', error);
            tellFailure();
          } finally {
            // Also runs after a cancellation, which returns early above; otherwise the button
            // would stay blocked.
            inProgress$.setValue(false);
          }
        }
        return { inProgress$, run };
      }

      expose($scope, {
        download: makeExport('downloadBlob'),
        print: makeExport('printBlob'),
        shownText$: computed($scope, [hiddenKeys$, virtualElements$], (hiddenKeys) =>
          hiddenKeys.length === 0 ? $translate.instant('ALL') : `${getShown().length}/${getElements().length}`,
        ),
        getShownElementsDialog: () =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'TavrinUiMultiSelectDialog',
          )({
            titleTranslateId: 'WIKI_VIEW.VIEW_SETTINGS.SHOWN_ELEMENTS',
            key: 'key',
            displayKey: 'name',
            options: getElements(),
            initialOptions: getShown(),
            // The title cannot be switched in the dialog.
            isOptionDisabled: ({ key }) => key === 'title',
          }),
        // Turns the dialog's result around: with the elements title, a and b, of which title and a
        // are shown, the hidden keys become ['b'] and the text reads '2/3'.
        setShownElements: (shown: VirtualElement[]) =>
          hiddenKeys$.setValue(getElements().flatMap(({ key }) => (shown.some((element) => element.key === key) ? [] : key))),
      });
    },
  ),
});
