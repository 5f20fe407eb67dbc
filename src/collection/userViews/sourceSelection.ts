/*
 * Supplies the default source filter and finds the lists that a filter selects. The matching is
 * left to the shared helper; added here are the default for a missing filter and a view's limit to
 * its workspace's organization.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { extractListsThatMatchSourceFilter } from '../../shared/utils/filters/sources';
import type { SourceFilter, UserViewSourceSelectionService } from '../contracts';

/**
 * Builds new arrays at each call, so callers never share them.
 */
const getDefaultSourceFilter = (): SourceFilter => ({ mode: 'denyList', listIds: [], workspaceIds: [], organizationIds: [] });

export const sourceSelection: UserViewSourceSelectionService = {
  modes: [
    { id: 'denyList', translateId: 'ALL' },
    { id: 'allowList', translateId: 'SELECTED' },
  ],
  getDefaultSourceFilter,

  extractListsThatMatchSourceFilter: ({ workspaces, sourceFilter }) =>
    extractListsThatMatchSourceFilter({ workspaces, sourceFilter: sourceFilter ?? getDefaultSourceFilter() }),

  extractListsThatMatchSourceFilterInView({ workspaces, view }) {
    const sourceFilter = view.settings?.sourceFilter as SourceFilter | undefined;
    if (!Number.isFinite(view.workspaceId)) return sourceSelection.extractListsThatMatchSourceFilter({ workspaces, sourceFilter });

    // The limit is the organization, not the workspace: a view in one workspace can also show
    // lists of its sibling workspaces.
    const own = workspaces.find(({ id }) => id === view.workspaceId);
    // Returns no lists instead of ignoring the limit, which would select from all organizations.
    if (!own) {
      console.error(
        `UserViewSourceSelectionService.extractListsThatMatchSourceFilterInView: workspace ${view.workspaceId} not found. View: ${view.id}`,
      );
      return [];
    }
    return sourceSelection.extractListsThatMatchSourceFilter({
      workspaces: workspaces.filter(({ organizationId }) => organizationId === own.organizationId),
      sourceFilter,
    });
  },

  // An allow list without entries selects nothing, so it does restrict the view and is not empty.
  isSourceFilterEmpty: (filter) =>
    !filter || (filter.mode !== 'allowList' && [filter.listIds, filter.workspaceIds, filter.organizationIds].every((ids) => !ids?.length)),
};

module('tavrin.viewModi').factory(
  'UserViewSourceSelectionService',
  inject([], () => sourceSelection),
);
