/*
 * Provides a dialog that searches icons and resolves with the one that the user selects. The first
 * search starts when the dialog is created, and its result fills the list as soon as the
 * controller runs. Later searches follow the debounced query or a request for more icons, and all
 * of them write to found$, from which the icons and the "more" state are computed.
 */
import { unionBy } from 'lodash-es';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { ResourceIconChoice } from '../../contracts';
import { type FoundIcons, iconsPerPage, searchIcons } from './iconIndex';

/** The icons of these views are shown before the user searches. */
const quickPicks = [
  'USER_WIDGETS',
  'USER_GROUPED_BAR_CHART',
  'USER_GROUPED_PIE_CHART',
  'USER_CALENDAR',
  'USER_TODAY',
  'USER_AGENDA',
  'USER_ALL',
  'USER_KANBAN',
  'USER_RESOURCE_PLANNING',
  'USER_ASSIGNMENTS',
  'USER_DONE',
  'USER_FILES',
] as const;

/** Searches all available icons. */
lazyModule('tavrin.dialogs').factory(
  'ResourceIconSearchDialog',
  inject(
    ['$http', '$timeout', '$translate', 'TavrinControlsShared', 'TavrinUiDialogService', 'utils'],
    ($http, $timeout, $translate, { viewTypes }, TavrinUiDialogService, utils) =>
      () => {
        let first: FoundIcons = { icons: [], total: 0 };
        // Passed to resolve below, so the controller runs after first is set. If the search fails,
        // the dialog does not open.
        const firstSearch = searchIcons($http).then((found) => {
          first = found;
        });

        return TavrinUiDialogService.createDialog<ResourceIconChoice | null>({
          title: $translate.instant('LIST_SETTINGS_DIALOG.CUSTOM_ICON_DROPDOWN.HEADING'),
          templateUrl: '/templates/tavrinUi/tavrin-resource-icon-search-dialog',
          resolve: { firstSearch },
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const query$ = ObservableValue('');
            const found$ = ObservableValue(first);
            const isLoading$ = ObservableValue(false);
            let choice: ResourceIconChoice | null = null;

            const getQuery = () => query$.getValue().trim();

            /** Searches for icons. Responses to outdated queries are ignored. */
            async function search(page?: number) {
              // Kept for comparison after the response, when the user may have typed something
              // else.
              const query = getQuery();
              isLoading$.setValue(true);
              try {
                const found = await searchIcons($http, { ...(query && { query }), ...(page && { page }) });
                // Returning here still runs the finally block, which leaves the loading state to
                // the search for the newer query.
                if (query !== getQuery()) return;
                // A further page is appended to the icons shown, while a new query replaces them.
                // Icons that occur in both pages are kept once, at their first position.
                const shown = page ? found$.getValue().icons : [];
                found$.setValue({ total: found.total, icons: unionBy(shown, found.icons, 'id') });
              } catch {
                // keep the current icons
              } finally {
                if (query === getQuery()) isLoading$.setValue(false);
              }
            }

            // The first icons are rendered with the dialog, so they need no update of the scroll
            // pane.
            let count = first.icons.length;
            const ends = [
              ObservableValue.debounce(query$, 200).onChange(() => void search()),
              found$.onChange(({ icons }) => {
                if (icons.length === count) return;
                count = icons.length;
                // after the new icons were rendered
                $timeout(() => $scope.$broadcast('tavrin-ui-scrollpane-update'), 0, false);
              }),
            ];
            onScopeEnd($scope, () => {
              for (const end of ends) end();
            });

            // Submitting resolves with the choice, so select has to set it before it submits.
            // Closing in another way rejects with the reason.
            $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => (isSubmit ? resolve(choice) : reject(reasonToClose)));

            expose($scope, {
              query$,
              isLoading$,
              quickPicks$: ObservableValue(
                quickPicks.map((id) => ({
                  id,
                  nameTranslateId: $translate.instant(`USER_VIEW_NAMES.${id}`),
                  className: utils.getIconClassNamesForViewType(viewTypes[id]),
                })),
              ),
              icons$: computed($scope, [found$], ({ icons }) => icons),
              hasMore$: computed($scope, [found$], ({ icons, total }) => icons.length < total),
              loadMore() {
                const { icons, total } = found$.getValue();
                // Pages count from zero: 1000 icons shown lead to page 1, and 2000 to page 2.
                // Rounding up keeps this right if duplicates were dropped, as 1999 also gives 2.
                if (icons.length < total) void search(Math.ceil(icons.length / iconsPerPage));
              },
              select(icon: ResourceIconChoice) {
                choice = icon;
                $dialog.submit();
              },
            });
          }),
        });
      },
  ),
);
