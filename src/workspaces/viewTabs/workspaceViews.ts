import type { Injector } from '../../framework/injectables';
import type { Uuid, View, Workspace } from '../../shared/records';
import type { ModelDrop } from '../../ui/contracts';

type ViewRef = Pick<View, 'uuid' | 'shortId' | 'workspaceId'>;

/** What the tabs of a workspace's views and the dropdown behind them both do. */
export function makeViewActions($injector: Injector) {
  const TavrinUrlService = $injector.get('TavrinUrlService');
  // An open entry stays open.
  const getStateName = () => (TavrinUrlService.state$.getValue().name === 'workspace.entry' ? 'workspace.entry' : 'workspace');

  return {
    goToView: ({ shortId }: ViewRef) => $injector.get('$state').go(getStateName(), { v: shortId }),

    getViewUrl: ({ shortId }: ViewRef) =>
      TavrinUrlService.getAbsolutePathOfState(getStateName(), { ...TavrinUrlService.state$.getValue().params, v: shortId }),

    getCreationDialog: (workspace: Workspace) =>
      $injector.get('tavrinLazyLoad').makeDialog('tavrin.corvano.dialogs', 'CorvanoCreateDashboardViewDialog')({ workspace }),

    /** `firstAnchorUuid` is the view behind which one lands that was dropped at the first place. */
    reorder({ target, targetIndex }: ModelDrop<ViewRef>, firstAnchorUuid: Uuid | null = null) {
      const TavrinStore = $injector.get('TavrinStore');
      const { workspaceId, uuid: toSortUuid } = target[targetIndex];
      const beforeAnchorUuid = target[targetIndex - 1]?.uuid ?? firstAnchorUuid;
      return TavrinStore.dispatch(TavrinStore.workspaceViews({ workspaceId: workspaceId! }).reorder({ toSortUuid, beforeAnchorUuid }));
    },
  };
}
