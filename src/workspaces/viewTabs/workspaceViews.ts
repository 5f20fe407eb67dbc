import type { Injector } from '../../framework/injectables';
import type { Uuid, View, Workspace } from '../../shared/records';
import type { ModelDrop } from '../../ui/contracts';

type ViewRef = Pick<View, 'uuid' | 'shortId' | 'workspaceId'>;

/** Actions that the view tabs of a workspace and their dropdown share. */
export function makeViewActions($injector: Injector) {
  const TavrinUrlService = $injector.get('TavrinUrlService');
  // Keep an open entry open.
  const getStateName = () => (TavrinUrlService.state$.getValue().name === 'workspace.entry' ? 'workspace.entry' : 'workspace');

  return {
    goToView: ({ shortId }: ViewRef) => $injector.get('$state').go(getStateName(), { v: shortId }),

    getViewUrl: ({ shortId }: ViewRef) =>
      TavrinUrlService.getAbsolutePathOfState(getStateName(), { ...TavrinUrlService.state$.getValue().params, v: shortId }),

    getCreationDialog: (workspace: Workspace) =>
      $injector.get('tavrinLazyLoad').makeDialog('tavrin.corvano.dialogs', 'CorvanoCreateDashboardViewDialog')({ workspace }),

    /** `firstAnchorUuid` is the view after which a view is placed that was dropped at the first position. */
    reorder({ target, targetIndex }: ModelDrop<ViewRef>, firstAnchorUuid: Uuid | null = null) {
      const TavrinStore = $injector.get('TavrinStore');
      const { workspaceId, uuid: toSortUuid } = target[targetIndex];
      const beforeAnchorUuid = target[targetIndex - 1]?.uuid ?? firstAnchorUuid;
      return TavrinStore.dispatch(TavrinStore.workspaceViews({ workspaceId: workspaceId! }).reorder({ toSortUuid, beforeAnchorUuid }));
    },
  };
}
