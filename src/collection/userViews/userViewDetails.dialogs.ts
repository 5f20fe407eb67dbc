/*
 * Opens a dialog that edits the name and description of a user view, or deletes the view. Edits
 * stay in two observables until the close handler sends the changed ones in one update. Deleting
 * takes effect immediately and then cancels the dialog, so no update follows it.
 */
import { noop, pickBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/** Renames, describes and deletes a user view. */
lazyModule('tavrin.dialogs').factory(
  'UserViewDetailsDialog',
  inject(
    ['$state', 'TavrinStore', 'TavrinUiDialogService', 'TavrinUrlService', 'ViewModel', 'utils'],
    ($state, TavrinStore, TavrinUiDialogService, TavrinUrlService, ViewModel, utils) =>
      ({ view }) => {
        if ((view as unknown) instanceof ViewModel) console.warn('UserViewDetailsDialog: Expected data.view to be a raw user view.');
        const model = TavrinStore.userView({ uuid: view.uuid });

        function isShown() {
          const { name, params } = TavrinUrlService.state$.getValue();
          // The URL can contain any of the three ids, and parameters may be strings, so all are
          // compared as strings.
          return name.split('.')[0] === 'userView' && [view.id, view.shortId, view.uuid].map(String).includes(String(params.viewAllId));
        }

        return TavrinUiDialogService.createDialog({
          templateUrl: '/lazy-modules/tavrin.dialogs/user-view-details-dialog',
          dialogClassNames: ['tavrin-ui-dialog--small'],
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            // A missing description becomes an empty string, so a field left empty does not count
            // as a change.
            const initial: Record<string, string> = { name: view.name, description: view.description ?? '' };
            const name$ = ObservableValue(initial.name);
            const description$ = ObservableValue(initial.description);

            async function deprecate() {
              // Has to succeed first. If it fails, neither the navigation nor the closing below
              // happens.
              await TavrinStore.dispatch(model.deprecate());
              // Leaves the page only if it shows the deleted view; elsewhere the user stays where
              // they are.
              if (isShown()) void $state.go('index');
              $dialog.cancel();
            }

            expose($scope, {
              name$,
              description$,
              iconClassNames: utils.getIconClassNamesForViewType(view.type),
              iconColor: utils.getIconColorForViewType(view.type),
              // the action queue reports the failure, and the dialog stays open
              deleteView: () => deprecate().catch(noop),
            });

            $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
              if (isCancel) return reject();
              // a view without a name could not be distinguished from others
              const edited = { name: name$.getValue().trim() ? name$.getValue() : initial.name, description: description$.getValue() };
              // With only the description edited from "" to "Sales", this is `{ description:
              // 'Sales' }`, and the name is not sent.
              const changes = pickBy(edited, (value, key) => value !== initial[key]);
              // Without changes nothing is dispatched. The dialog resolves only after the update
              // has gone through.
              if (Object.keys(changes).length > 0) await TavrinStore.dispatch(model.update(changes));
              return resolve();
            });
          }),
        });
      },
  ),
);
