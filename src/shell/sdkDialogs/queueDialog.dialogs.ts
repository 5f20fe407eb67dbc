/*
 * Registers a dialog that lists the queued changes and shows for each one its kind, its name, its
 * time and its state. The queue, the connection, the error texts and the names are held in
 * observables, and the rows are computed from all four. A stream over the queue looks up names and
 * error reasons on the side and stores them by uuid, so rows can appear at once and be completed
 * later. Retrying and discarding are passed on, and the rows follow only when the queue listener
 * reports a change.
 */
import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { labelled } from '../../binding/utils/labelled';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { hasFailed } from '../../shared/errorCodes';
import type { Connection, QueuedAction } from '../contracts';
import { serviceSettings } from '../serviceSettings';
import { findNameOfChange } from '../signOut/unsavedWork';
import { changesOfUser } from './changesOfUser';
import { describeQueue } from './queueReport';

type Queue = readonly QueuedAction[];

/** Whether the action is being sent. This is the first one of its priority that has not failed. */
const isBeingSent = (action: QueuedAction, queue: Queue) =>
  action === queue.find(({ error, priority }) => !error && (priority ?? 0) === (action.priority ?? 0));

/** Shows the changes that have not reached the server yet. */
lazyModule('tavrin.dialogs').factory(
  'QueueDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) => () =>
      TavrinUiDialogService.createDialog({
        title: $translate.instant('UNSYNCHRONIZED_CHANGES'),
        isForm: false,
        templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-queue-dialog',
        controller: inject(
          [
            '$scope',
            'AuthenticationService',
            'discardAction',
            'getTranslatedErrorMessage',
            'SharedAppLogic',
            'TavrinConfirmService',
            'TavrinStore',
            'TavrinUrlService',
            '$injector',
          ],
          (
            $scope,
            AuthenticationService,
            discardAction,
            getTranslatedErrorMessage,
            SharedAppLogic,
            TavrinConfirmService,
            TavrinStore,
            TavrinUrlService,
            $injector,
          ) => {
            // Read once for the first rows. The listener below reports only later changes, so
            // without this the dialog would open empty.
            const queue$ = ObservableValue<Queue>(changesOfUser(TavrinStore.getQueue()));
            const connection$ = ObservableValue<Connection>({ ...TavrinStore.getConnection() });
            // Texts are not removed when an action is retried. This does no harm, as getState
            // reads them only while the action has failed.
            const errorTexts$ = ObservableValue<Readonly<Record<string, string>>>({});
            onScopeEnd(
              $scope,
              TavrinStore.onQueueChange((queue) => queue$.setValue(changesOfUser(queue))),
            );
            // the SDK client updates the same object in place
            onScopeEnd(
              $scope,
              TavrinStore.onConnectionChanged((connection) => connection$.setValue({ ...connection })),
            );

            // Loads the reason of one error. The error from before the wait is compared with the
            // one that is in the queue afterwards; an action that has left the queue has none
            // there, so its text is dropped too.
            async function explain({ uuid, error }: QueuedAction) {
              const details = await TavrinStore.getActionErrorDetails({ uuid });
              // the action may have been retried in the meantime
              if (queue$.getValue().find((action) => action.uuid === uuid)?.error !== error) return;
              // The current texts are read after the wait, so reasons that arrive in the meantime
              // for other actions are kept.
              errorTexts$.setValue({ ...errorTexts$.getValue(), [uuid]: getTranslatedErrorMessage(details) });
            }
            /** The names of what the actions change, by the uuid of the action. */
            const names$ = ObservableValue<Readonly<Record<string, string>>>({});
            const setName = (uuid: string, name: string) => names$.setValue({ ...names$.getValue(), [uuid]: name });
            // The last error seen for each uuid. A retry that sets the error back to null is
            // recorded as well, so the reason is loaded again if the action fails once more.
            const explained = new Map<string, unknown>();
            onScopeEnd(
              $scope,
              queue$.stream((queue) => {
                for (const action of queue) {
                  // without the name, the row still shows the kind of change
                  if (!explained.has(action.uuid)) void findNameOfChange($injector, action).then((name) => setName(action.uuid, name));
                  // Compared by identity, so a new error object counts as a new error even if its
                  // content is the same.
                  if (explained.get(action.uuid) === action.error) continue;
                  // Recorded before the reason has arrived. Otherwise a queue change during the
                  // request would start a second one for the same error.
                  explained.set(action.uuid, action.error);
                  // without the reason, the row still shows that there is an error
                  if (hasFailed(action)) explain(action).catch((error) => console.warn(error));
                }
              }),
            );

            // The order of the checks matters: a pending transaction hides an error of the same
            // action, and an error hides the place in the queue. The text of a failed action is
            // empty until explain has stored the reason.
            function getState(action: QueuedAction, queue: Queue, { onLine }: Connection, errorTexts: Readonly<Record<string, string>>) {
              if (action.transactionId) return $translate.instant('TRANSACTION_IS_PENDING');
              if (hasFailed(action)) return errorTexts[action.uuid] ?? '';
              // With a and b at priority 0 and c at priority 5, a and c are synchronizing and b is
              // queued. An action that carries an error without counting as failed is passed over
              // by isBeingSent, so it is shown as queued.
              return $translate.instant(onLine && isBeingSent(action, queue) ? 'SYNCHRONIZING' : 'QUEUED');
            }

            expose($scope, {
              rows$: computed($scope, [queue$, connection$, errorTexts$, names$], (queue, connection, errorTexts, names) =>
                queue.map((action) => ({
                  uuid: action.uuid,
                  title: $translate.instant(`STORE.ACTIONS.${action.action}`),
                  name: names[action.uuid] ?? '',
                  timestamp: action.timestamp,
                  state: getState(action, queue, connection, errorTexts),
                  hasFailed: hasFailed(action),
                })),
              ),
              // A failed request is only logged. The row changes when the queue does.
              retry: (uuid: string) => TavrinStore.retryAction({ uuid }).catch((error) => console.warn(error)),
              async drop({ uuid, title, name }: { uuid: string; title: string; name: string }) {
                // With a name the text reads like "UPDATE_LIST_ENTRY: Entry fern", and until the
                // name is known it is the title alone.
                const isConfirmed = await TavrinConfirmService.confirmAsBoolean({
                  title: $translate.instant('DISCARD_CHANGE'),
                  text: name ? labelled(title, name) : title,
                  okButtonText: $translate.instant('BUTTONS.DISCARD'),
                  okButtonClass: 'tavrin-button-danger',
                });
                // the server may have received it in the meantime
                if (!isConfirmed || !queue$.getValue().some((action) => action.uuid === uuid)) return;
                const tellFailure = startAttempt($injector, { title: $translate.instant('DISCARD_CHANGE_FAILED') });
                // The row is not removed here, so it stays visible if discarding fails.
                await discardAction(uuid).catch((error) => tellFailure(error));
              },
              // Takes the queue and the connection as they are at the time of the click, with all
              // changes of the list and not only the failed ones. Without a current user the name
              // is empty.
              sendReport: () =>
                TavrinUrlService.openMail({
                  email: serviceSettings.contactEmail,
                  ...describeQueue({
                    appName: SharedAppLogic.getCurrentAppName(),
                    userName: AuthenticationService.currentUser?.fullname ?? '',
                    queue: queue$.getValue(),
                    connection: connection$.getValue(),
                  }),
                }),
            });
          },
        ),
      }),
  ),
);
