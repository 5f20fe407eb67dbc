/*
 * Builds the dialog for one activity, where the user can reply to it, edit, delete, copy or undo
 * it. Replying and deleting submit the dialog with a reason; the close handler then does the work
 * and decides whether the dialog may close. Undoing bypasses this: `makeUndoAction` turns the
 * recorded change into a store action or a text id that says why it cannot, and `undoActivity`
 * dispatches the action and cancels the dialog. Fixed facts come from the snapshot `opened`, while
 * steps that act on the content read `activity$` at that moment.
 */
import { followRight } from '../../binding/followRight';
import './activityRows.dialogs';
import { pick } from 'lodash-es';
import { startAttempt } from '../../binding/failureToast';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { activityTypes, originProviders } from '../../shared/constants/activities';
import type { Activity, ValueChange } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import type { TextId } from '../../shared/textIds';
import { describedError } from '../../shared/utils/errorOf';
import { unescapeHtml } from '../../shared/utils/html';
import type { ActionParams, DispatchOptions } from '../../shell/contracts';
import { makeCommentTools } from '../chat/comments';
import { getTranslateIdHead, isComment } from '../chat/place';
import { canBeUndone, findKeyOfItems, getFormerChecklists, getFormerValues, revertItems, revertText } from './undo';

/**
 * The close handler compares the submitted reason with these constants, so the two must differ
 * from each other.
 */
const replyReason = 'tavrin-ui-activity-dialog-reply';
const deprecateReason = 'tavrin-ui-activity-dialog-deprecate';
/**
 * The opening and closing mark around each inserted value, because copied plain text has no
 * styling to set the values apart.
 */
const quotes = ['"', '"'] as const;

/** Creates the action that reverts the change, with its options, or returns the reason why nothing can be reverted. */
async function makeUndoAction(
  $injector: Injector,
  activity: Activity,
): Promise<TextId | [action: ActionParams, options?: DispatchOptions]> {
  const { uuid, type, changedDataElementId, hasToggledOthers } = activity;
  const changedData = activity.changedData ?? {};
  const store = $injector.get('TavrinStore');
  const listId = activity.listId as number;
  const entry = store.entry({ listId, uuid: activity.listEntryUUID as string });
  // Comes before the field lookup, because this case needs just the entry's checklists and
  // `changedData`. An entry without checklists counts as having an empty list.
  if (type === activityTypes.TYPE.UPDATED_MULTIPLE_CHECKLIST_ITEMS) {
    const { checklists } = await entry.load();
    return [entry.updateChecklists(getFormerChecklists(checklists ?? [], changedData))];
  }
  // The field may have been removed since the change, and then there is nothing to write the
  // former value to.
  const element = (await store.elements({ listId }).load()).find(({ id }) => id === changedDataElementId);
  if (!element) return 'ERRORS.NOT_FOUND.NAME';
  // only the server knows the other tasks
  if (hasToggledOthers) return [store.entries({ listId }).undoStep(), { undone: uuid }];
  const keyOfItems = findKeyOfItems(changedData);
  // Any other value is put back as a whole, so the present entry need not be loaded. Text and
  // items are reverted against the present entry, which is why they continue below.
  if (!changedData.text && !keyOfItems) return [entry.update(getFormerValues(element.uuid, changedData))];
  const present = await entry.load();
  if (keyOfItems) {
    // Without a result, nothing is dispatched and the user is told through the returned text id.
    const items = revertItems(element, keyOfItems, changedData[keyOfItems] as ValueChange, present);
    return items ? [entry.update(items)] : 'UNDO_OVERTAKEN';
  }
  const reverted = revertText(element.uuid, changedData.text as ValueChange, present);
  // `formerValues` holds the present values of the keys about to be overwritten. If `reverted` is
  // `{ a: 'old' }` and the entry has `{ a: 'new', b: 1 }`, it is `{ a: 'new' }`.
  return reverted ? [entry.update(reverted), { formerValues: pick(present, Object.keys(reverted)) }] : 'UNDO_OVERTAKEN';
}

lazyModule('tavrin.dialogs').factory(
  'ActivityDetailsDialog',
  inject(
    ['$injector', '$translate', 'AuthenticationService', 'TavrinActivityService', 'TavrinStore', 'TavrinUiDialogService'],
    ($injector, $translate, AuthenticationService, activityService, TavrinStore, TavrinUiDialogService) =>
      ({ activity$, hideActivityTimestamps$, chatInputLogic }) => {
        const opened = activity$.getValue();
        if (opened.deprecated_at) return null;
        const { listId, workspaceId } = opened;
        const cache = $injector.get('WorkspacesAndListsLiveCache');
        const comments = makeCommentTools($injector);

        function copyActivityToClipboardAsPlainText() {
          const { translateId, translateValues } = $injector.get('TavrinSharedActivityFormatter').getTranslationParamsForActivity({
            activity: activity$.getValue(),
            translateIdHead: getTranslateIdHead(chatInputLogic.modus),
            userSettings: AuthenticationService.getUserSettings(),
            defaultValues: activityService.getFormatterDefaults(cache.listsById$.getValue()[listId ?? -1]),
            wrapValues: { added: quotes, removed: quotes, from: quotes, to: quotes },
            shortenStrings: false,
            detailed: true,
          });
          // Unescaping comes last, after the values have been inserted, so that escaped characters
          // in them reach the clipboard as plain ones.
          return $injector.get('utils').copyToClipboardWithToast(unescapeHtml($translate.instant(translateId, translateValues)));
        }

        return TavrinUiDialogService.createDialog({
          title: $translate.instant(isComment(opened) ? 'ACTIVITIES.COMMENT' : 'ACTIVITIES.ACTIVITY'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-ui-activity-details-dialog',
          controller: inject(['$dialog', '$element', '$scope'], ($dialog, $element, $scope) => {
            // If the activity has a list, the list permission counts, otherwise the workspace
            // permission. With a single argument, as for 'updateListEntries', the same permission
            // is asked for in both cases.
            const follow = (ofList: Permission, ofWorkspace = ofList) =>
              followRight($scope, TavrinStore, { listId, workspaceId }, listId ? ofList : ofWorkspace);
            const isOwn = comments.isOwn(opened);
            const message$ = ObservableValue(opened.userId && !isOwn ? `@${opened.userUsername} ` : '');
            const undoInProgress$ = ObservableValue(false);
            // `_lists` is not read, but `listsById$` must stay a source:
            // `getOrganizationIdForList` is an ordinary call, so without it a change of the lists
            // would not lead to a new value.
            const organizationId$ = computed($scope, [cache.listsById$, cache.workspacesById$], (_lists, workspaces) => {
              // The list decides first, then the workspace. The activity's own `organizationId` is
              // used just when it has neither.
              if (listId) return cache.getOrganizationIdForList({ listId }) ?? null;
              return (workspaceId ? workspaces[workspaceId]?.organizationId : opened.organizationId) ?? null;
            });

            expose($scope, {
              activity$,
              hideActivityTimestamps$,
              chatInputLogic,
              currentUser$: AuthenticationService.currentUser$,
              list$: computed($scope, [cache.listsById$], (lists) => lists[listId ?? -1]),
              workspace$: computed($scope, [cache.workspacesById$], (workspaces) => workspaces[workspaceId ?? -1]),
              createActivities$: follow('createListActivities', 'createWorkspaceActivities'),
              updateActivities$: follow('updateListActivities', 'updateWorkspaceActivities'),
              deprecateActivities$: follow('deprecateListActivities', 'deprecateWorkspaceActivities'),
              isOwnComment: isOwn && isComment(opened),
              headerTranslateId: isComment(opened) ? 'ACTIVITIES.REPLY_TO_COMMENT' : 'ACTIVITIES.COMMENT_ON_ACTIVITY',
              placeholder: $translate.instant(
                isComment(opened) ? 'ACTIVITIES.REPLY_TO_COMMENT_PLACEHOLDER' : 'ACTIVITIES.COMMENT_ON_ACTIVITY_PLACEHOLDER',
              ),
              message$,
              createActivity(event?: Event) {
                event?.preventDefault();
                // Sends nothing itself. The close handler recognizes the reason and creates the
                // reply, so the dialog can stay open if that fails.
                $dialog.submit(replyReason);
              },
              editActivity: () => comments.startInlineEdit($element),
              deprecateActivity: () => $dialog.submit(deprecateReason),
              copyActivityToClipboardAsPlainText,

              canBeUndone$: computed(
                $scope,
                [activity$, follow('updateListEntries')],
                (activity, mayEdit) => mayEdit && canBeUndone(activity),
              ),
              undoInProgress$,
              async undoActivity() {
                // No await lies between this check and setting the flag, so a double click starts
                // a single undo.
                if (undoInProgress$.getValue()) return;
                const tellFailure = startAttempt($injector, { textId: 'ACTIVITIES.UNDO_FAILED' });
                undoInProgress$.setValue(true);
                try {
                  const undo = await makeUndoAction($injector, activity$.getValue());
                  // A string is the reason why nothing can be undone. The dialog stays open, and
                  // `finally` still resets the flag on this early return.
                  if (typeof undo === 'string') return void tellFailure(describedError($translate.instant(undo)));
                  // The tuple supplies the arguments; if it has one element, the options are left
                  // out.
                  await TavrinStore.dispatch(...undo);
                  // A cancel is rejected at the top of the close handler, so a reply that has been
                  // started is not sent.
                  $dialog.cancel();
                } catch (error) {
                  console.info('An activity could not be undone.', error);
                  // The toast shows the general text, while the error itself goes to the console.
                  tellFailure();
                } finally {
                  undoInProgress$.setValue(false);
                }
              },

              organizationId$,
              isAutomationActivity:
                opened.originProvider === originProviders.automation.id && $injector.get('appConfig').get('supportsAutomations'),
              async openAutomationDetailsDialog() {
                const organizationId = organizationId$.getValue();
                const uuid = opened.originData?.automationUUID;
                // The organization can still be unknown, and the activity may not name an
                // automation; in both cases the click has no effect.
                if (!organizationId || !uuid) return;
                // The service and the dialog live in another lazy module, so they are requested on
                // use instead of being injected with the factory.
                const { AutomationService, AutomationDetailsDialog } = await $injector
                  .get('tavrinLazyLoad')
                  .load('tavrin.automations', ['AutomationService', 'AutomationDetailsDialog']);
                // it may have been deleted in the meantime
                const automation = await AutomationService.getAutomation({ organizationId, uuid }).catch(() => undefined);
                // Any failed lookup has become undefined above, so it ends here without a dialog
                // or a message.
                if (automation) await ignoreCancel(AutomationDetailsDialog({ organizationId, automation }).open());
              },
            });

            // Calling `resolve` lets the dialog close. Returning without calling `resolve` or
            // `reject` keeps it open, which the branches below use for an empty reply, a failed
            // request and a declined deletion.
            $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
              if (isCancel) return reject();
              const activity = activity$.getValue();
              if (reasonToClose === replyReason) {
                if (!message$.getValue()) return undefined;
                const tellFailure = startAttempt($injector, { textId: 'ACTIVITIES.REPLY_FAILED' });
                try {
                  await activityService.replyToActivity(message$.getValue(), activity);
                } catch {
                  // Returns before `resolve`, so the written message stays in the dialog for
                  // another attempt.
                  return tellFailure();
                }
              }
              // The order of the conditions matters: the user is asked only when deleting, and not
              // if the activity has been deleted while the dialog was open, in which case the
              // dialog just closes. After a successful reply the first condition is false, so the
              // dialog closes as well.
              const isDeclined =
                reasonToClose === deprecateReason && !activity.deprecated_at && !(await comments.confirmAndDelete(activity));
              return isDeclined ? undefined : resolve();
            });
          }),
        });
      },
  ),
);
