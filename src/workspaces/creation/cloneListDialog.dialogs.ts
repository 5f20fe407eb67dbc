/*
 * Collects a name, a target workspace and whether to include the entries, then starts one of three
 * copies: a list, a list template or all lists of a workspace template. The choices live in
 * observables, which `copy` reads on confirmation. It settles the target first, then submits the
 * dialog, goes to the index and starts the copy without awaiting it. A failed copy can therefore
 * not be shown in the dialog and is reported outside it.
 */
import { v4 as createUuid } from 'uuid';
import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Workspace } from '../../shared/records';
import { openCopy } from './openCopy';

/** Copies a list, or creates lists from a template. Closes as soon as the target exists, while the copy continues in the background. */
lazyModule('tavrin.dialogs').factory(
  'CloneListDialog',
  inject(['$translate', 'TavrinUiDialogService'], ($translate, TavrinUiDialogService) => ({ list, template, ...flags }) => {
    // A flag counts only if it is exactly true. With neither flag, `list` itself is copied and
    // must be given, because `copy` reads its id.
    const isListTemplate = flags.isSingleCollectionTemplate === true;
    const isWorkspaceTemplate = flags.isWorkspaceTemplate === true;
    const isTemplate = isListTemplate || isWorkspaceTemplate;

    return TavrinUiDialogService.createDialog({
      listId: list?.id,
      title: $translate.instant(isTemplate ? 'CLONE_LIST_DIALOG.HEADING_TEMPLATE' : 'CLONE_LIST_DIALOG.HEADING_CLONE'),
      templateUrl: '/lazy-modules/tavrin.dialogs/clone-list-dialog',
      dialogClassNames: ['tavrin-ui-dialog--medium'],
      controller: inject(
        [
          '$dialog',
          '$scope',
          '$state',
          'CreateWorkspaceDialog',
          'ListModelService',
          'SharedAppLogic',
          'TavrinStore',
          'TavrinUiSelectDialog',
          '$injector',
          'WorkspaceModelService',
          'WorkspacesAndListsLiveCache',
        ],
        (
          $dialog,
          $scope,
          $state,
          CreateWorkspaceDialog,
          ListModelService,
          SharedAppLogic,
          TavrinStore,
          TavrinUiSelectDialog,
          $injector,
          WorkspaceModelService,
          WorkspacesAndListsLiveCache,
        ) => {
          // Keeps the function and not its result, so that each opening of the selection reads the
          // current workspaces. It is called detached from its service, so it must not rely on
          // `this`.
          const getWorkspaces = WorkspacesAndListsLiveCache.getWorkspacesInWhichWeCanCreateLists;
          // A workspace template starts with an empty name because its copy sends none. A list
          // template proposes the name of its list, and a plain copy a translated name made from
          // the original's.
          const getInitialName = () => {
            if (isWorkspaceTemplate) return '';
            return isListTemplate
              ? (template?.listToClone?.name ?? '')
              : $translate.instant('DEFAULT_NAME_FOR_CLONED_RESOURCE', { name: list?.name });
          };
          // Prefers the workspace of the list, but only if the user may create lists there. For a
          // list in workspace 3 with workspaces 1 and 2 permitted, it picks 1. Without permitted
          // workspaces it gives null, and `getTargetId` then makes one.
          const findOwnWorkspace = () => {
            const workspaces = getWorkspaces();
            return workspaces.find(({ id }) => id === list?.workspaceId) ?? workspaces[0] ?? null;
          };
          // One uuid for each opened dialog. Only the copy of a plain list sends it.
          const uuid = createUuid();
          const name$ = ObservableValue<string>(getInitialName());
          const cloneEntries$ = ObservableValue<boolean>(true);
          // Null stands for a workspace that has yet to be made. Templates start with it, so
          // confirming at once puts their lists into a new workspace.
          const workspace$ = ObservableValue<Workspace | null>(isTemplate ? null : findOwnWorkspace());
          const isStarting$ = ObservableValue<boolean>(false);

          // Creates the default workspace only on confirmation, so that a cancelled dialog does
          // not leave one behind.
          async function getTargetId(): Promise<number> {
            const chosen = workspace$.getValue();
            if (chosen) return chosen.id;
            const created = await WorkspaceModelService.createWorkspaceForMe({
              name: $translate.instant('CLONE_LIST_DIALOG.NEW_WORKSPACE_DEFAULT_NAME'),
            });
            return created.id;
          }

          // Runs after the dialog was submitted and returns nothing to wait for, so it has to
          // report its own failure.
          function copyTemplate(workspaceId: number) {
            const tellFailure = startAttempt($injector, { textId: 'CLONE_LIST_DIALOG.ERROR_MESSAGES.CLONE_TEMPLATE_FAILED' });
            const cloneEntries = cloneEntries$.getValue();
            // Opening the copied list belongs to the same chain, so a rejection of `openCopy` is
            // told like a failed copy. The lists of a workspace template are not opened
            // afterwards.
            const copying = isListTemplate
              ? ListModelService.cloneListTemplate({
                  listAllId: template!.listToClone!.id,
                  workspaceAllId: workspaceId,
                  payload: { name: name$.getValue(), cloneEntries },
                }).then((copied) => openCopy($injector, copied))
              : WorkspaceModelService.cloneAllListsOfWorkspaceToExistingWorkspace({
                  sourceWorkspaceAllId: template!.workspaceToClone!.id,
                  targetWorkspaceAllId: workspaceId,
                  cloneEntries,
                });
            copying.catch(() => tellFailure());
          }

          async function copy() {
            // a second click would create a second workspace
            if (isStarting$.getValue()) return;
            // Set before the first await, so that two calls in the same tick cannot both pass the
            // check above.
            isStarting$.setValue(true);
            try {
              const workspaceId = await getTargetId();
              // Comes after the target is known: if creating the workspace fails, this line is not
              // reached and the dialog stays open for another attempt.
              $dialog.submit();
              $state.go('index', { scrollDownToWorkspaceById: workspaceId });
              if (isTemplate) copyTemplate(workspaceId);
              else {
                // Name and choice of entries are read after the wait for the target, so edits made
                // in the meantime still count.
                const payload = { workspaceId, uuid, name: name$.getValue(), cloneEntries: cloneEntries$.getValue() };
                // the global handler for failed changes reports a failure
                TavrinStore.dispatch(TavrinStore.list({ id: list!.id }).clone(payload)).catch(() => {});
              }
            } catch (error) {
              console.error(error);
            } finally {
              // Runs after a failure too, since the flag would otherwise block any further
              // attempt.
              isStarting$.setValue(false);
            }
          }

          // The heading for the target names the template only if `displayTemplateTitle` is
          // exactly true. A plain copy has its own heading regardless of that flag.
          expose($scope, {
            isTemplate,
            name$,
            entryWords: SharedAppLogic.getEntryInterpolateParamsForList(list),
            cloneEntries$,
            toggleCloneEntries: () => cloneEntries$.setValue(!cloneEntries$.getValue()),
            targetHeading: !isTemplate
              ? $translate.instant('CLONE_LIST_DIALOG.TARGET_WORKSPACE_CLONE')
              : flags.displayTemplateTitle === true
                ? $translate.instant('CLONE_LIST_DIALOG.TARGET_WORKSPACE_TEMPLATE_NAME', { name: template?.name })
                : $translate.instant('CLONE_LIST_DIALOG.TARGET_WORKSPACE_TEMPLATE'),
            workspace$,
            // Built anew for each opening, with the current workspaces and the current choice.
            getWorkspaceDialog: () =>
              TavrinUiSelectDialog<Workspace>({
                options: getWorkspaces(),
                key: 'uuid',
                displayKey: 'name',
                titleTranslateId: 'WORKSPACE',
                initialOption: workspace$.getValue(),
                getIconClassNamesForOption: () => 'tvi tvi-folder-closed',
                createOptionButtonTranslateId: 'CLONE_LIST_DIALOG.NEW_WORKSPACE_OPTION',
                // Lets the user make a workspace from within the selection, with a name and
                // organization of their choice, unlike the default one from `getTargetId`.
                createOption: () => CreateWorkspaceDialog().open(),
              }),
            selectWorkspace: (workspace: Workspace) => workspace$.setValue(workspace),
            copy,
          });
        },
      ),
    });
  }),
);
