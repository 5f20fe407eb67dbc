import { ignoreCancel } from '../../binding/ignoreCancel';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { TavrinControlsShared } from '../../shared/constants';
import type { FilterTree, List, ListElement } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import type { Toast } from '../../ui/contracts';
import type { ListActionsService } from '../contracts';
import { makeFontTest } from '../export/pdf/drawnText';

const { filterTermModi, resourceTypes } = TavrinControlsShared;

/** Milliseconds. An export that finishes sooner shows no spinner. */
const minTime = 100;

/** Separates the lines of an export, since texts have lines of their own. */
const LINE_END = '\u001e';

/** Reads the titles of an export, with the boxes of tasks, and the indented lines of the other fields. */
function toPdfRows(lines: readonly string[]) {
  const rows: { title: string; isDone?: boolean; fieldLines: string[] }[] = [];
  for (const line of lines) {
    const [, box, title] = /^(?:\[([x ])\] )?(.*)$/s.exec(line)!;
    if (line.startsWith('  ')) rows.at(-1)?.fieldLines.push(line.trim());
    else rows.push({ title, isDone: box ? box === 'x' : undefined, fieldLines: [] });
  }
  return rows;
}

module('kelbro.list').factory(
  'ListActionsService',
  inject(
    [
      '$translate',
      'appConfig',
      'ListModelService',
      'SharedAppLogic',
      'TavrinConfirmService',
      'TavrinFileService',
      'tavrinLazyLoad',
      'TavrinStore',
      'TavrinUrlService',
      'TavrinWorkspaceDialogTabs',
      'TavrinWorkspaceSettingsDialogService',
      'ToastService',
      'utils',
      'WorkspacesAndListsLiveCache',
    ],
    (
      $translate,
      appConfig,
      ListModelService,
      SharedAppLogic,
      TavrinConfirmService,
      TavrinFileService,
      tavrinLazyLoad,
      TavrinStore,
      TavrinUrlService,
      TavrinWorkspaceDialogTabs,
      TavrinWorkspaceSettingsDialogService,
      ToastService,
      utils,
      WorkspacesAndListsLiveCache,
    ): ListActionsService => {
      const text = (id: TextId, values?: object) => $translate.instant(id, values);

      async function openArchive({ workspaceId }: List) {
        const workspace = await WorkspacesAndListsLiveCache.getWorkspace({ id: workspaceId });
        await TavrinWorkspaceSettingsDialogService.openWorkspaceSettingsDialogModal({
          workspace,
          initialTab: TavrinWorkspaceDialogTabs.lists,
        });
      }

      /** Leaves out done entries, unless the user has set a filter. */
      function leaveOutDoneEntries(list: List, listElements: readonly ListElement[]): FilterTree | undefined {
        const elementcategories = Object.values(TavrinStore.getEcMap());
        const task = utils.getTaskData({ list, listElements, elementcategories });
        if (!task?.done) return undefined;
        const { term, filterTree } = makeFilterTreeBuilder({ listElements, elementcategories });
        return filterTree({
          terms: [term({ elementId: task.listElement.id, modus: filterTermModi.EQUALS, value: [task.done.id], negated: true })],
        });
      }

      async function exportSimply(list: List, filterTree: FilterTree | null, exportFormat: 'plain' | 'pdf', delimiter?: string) {
        const listElements = await TavrinStore.elements({ listId: list.id }).load();
        const included = appConfig.getInContext('transformListElementsForSimpleListExport', { listElements }) ?? listElements;
        const filter = filterTree ?? leaveOutDoneEntries(list, listElements);
        return ListModelService.exportListSimple({
          listAllId: list.id,
          ...(filter ? { filter } : {}),
          includedElementIds: included.map(({ id }) => id),
          orderBy: [{ column: 'sortOrder', direction: 'ASC' }],
          exportFormat,
          includeChecklists: true,
          ...(delimiter ? { delimiter } : {}),
        });
      }

      /** The server's PDF lacks the letters of Japanese, Hebrew and other texts, so the browser draws these itself. */
      async function makePdf(list: List, filterTree: FilterTree | null): Promise<BlobPart> {
        const lines = ((await exportSimply(list, filterTree, 'plain', LINE_END)) as string).split(LINE_END);
        if (![list.name, ...lines].some(makeFontTest({ hasOurFont: true }))) return exportSimply(list, filterTree, 'pdf');
        const { makeRowsPdf } = await tavrinLazyLoad.load('tavrin.list.export', ['makeRowsPdf']);
        return makeRowsPdf({ title: list.name, rows: Promise.resolve(toPdfRows(lines)), layout: 'compact' });
      }

      const exportWithSpinner = <Result>(titleId: TextId, promise: PromiseLike<Result>) =>
        TavrinConfirmService.cancelableSpinner({ promise, minTime, title: text(titleId) });

      return {
        async deprecateList(list) {
          await TavrinConfirmService.confirmDeprecateList(list);
          await TavrinStore.dispatch(TavrinStore.list({ id: list.id }).deprecate());
          const showArchive = (_event: unknown, toast: Toast) => {
            void ignoreCancel(openArchive(list));
            toast.dismiss();
          };
          ToastService.create({
            type: ToastService.SUCCESS,
            title: text('LISTS.TOASTS.DEPRECATE_TOAST_TITLE'),
            message: text('LISTS.TOASTS.DEPRECATE_TOAST_TEXT'),
            showOkayButton: true,
            showCustomButton: true,
            customButtonIcon: 'tvi tvi-link',
            customButtonTitle: text('BUTTONS.OPEN'),
            onCustomButtonClicked: showArchive,
            onClick: showArchive,
          });
        },

        async deleteList(list) {
          const model = TavrinStore.list({ id: list.id });
          const actions = [model.deprecate(), model.delete()];
          await TavrinConfirmService.confirmDeleteList(list);
          // only archived lists can be deleted
          for (const action of actions) await TavrinStore.dispatch(action);
          ToastService.create({
            type: ToastService.SUCCESS,
            title: text('LISTS.TOASTS.DELETE_TOAST_TITLE'),
            showOkayButton: true,
            timeout: 3000,
          });
        },

        async removeListFromApp({ list, app }) {
          await TavrinConfirmService.confirm({
            title: text('VELMORA.DISCONNECT_LIST'),
            text: text('VELMORA.DISCONNECT_LIST_CONFIRMATION', { list: list.name, app: SharedAppLogic.getAppShortName(app.type) }),
            okButtonText: text('BUTTONS.DISCONNECT'),
            okButtonClass: 'tavrin-button-danger',
            cancelButtonText: text('BUTTONS.CANCEL'),
          });
          const tags = list.resourceTags.filter(({ appType }) => appType === app.type);
          return TavrinStore.removeResourceTags(tags.map(({ tag }) => ({ resourceType: resourceTypes.LIST, tag, listId: list.id })));
        },

        async transferListResourceTagsOwnership({ list, app }) {
          await TavrinConfirmService.confirm({
            title: text('VELMORA.TRANSFER_APP_OWNERSHIP'),
            text: text('VELMORA.TRANSFER_APP_OWNERSHIP_MESSAGE', { resource: list.name, app: SharedAppLogic.getAppShortName(app.type) }),
            okButtonText: text('BUTTONS.TRANSFER'),
            cancelButtonText: text('BUTTONS.CANCEL'),
          });
          return TavrinStore.dispatch(TavrinStore.list({ id: list.id }).transferResourceTagsOwnership({ targetAppType: app.type }));
        },

        async sendAsEmail({ list, filterTree }) {
          const entries = await exportWithSpinner('EMAIL_LIST', exportSimply(list, filterTree, 'plain'));
          TavrinUrlService.openMail({
            subject: `${SharedAppLogic.getCurrentAppName()} - ${list.name}`,
            body: `${list.name}\n\n${entries}`,
          });
        },

        async print({ list, filterTree }) {
          const bytes = await exportWithSpinner('PRINT_LIST', makePdf(list, filterTree));
          const filename = `${list.name}.pdf`;
          return TavrinFileService.printBlob({ blob: new File([bytes], filename, { type: 'application/pdf' }), filename });
        },
      } as ListActionsService;
    },
  ),
);
