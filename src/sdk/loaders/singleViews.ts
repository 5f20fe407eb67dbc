/*
 * Answers a request for one view by loading all views of its list or workspace through the other
 * loaders and picking the match.
 */
import { isMatch } from 'lodash-es';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { View } from '../../shared/records';
import type { Loaders, LoaderTools } from '../types';

/** Loads a single view from the views of its list or workspace. */
export default ({ loaders }: LoaderTools): Loaders => {
  function find(views: readonly View[], identifiers: object): View {
    // isMatch requires every given identifier to agree and ignores the other properties of the
    // view.
    const view = views.find((candidate) => isMatch(candidate, identifiers));
    if (!view) throw TavrinErrorCodes.NOT_FOUND;
    return view;
  }

  return {
    VIEW: { load: async (identifiers) => find(await loaders.VIEWS.load({ listId: identifiers.listId }), identifiers) },
    WORKSPACE_VIEW: {
      load: async (identifiers) => find(await loaders.WORKSPACE_VIEWS.load({ workspaceId: identifiers.workspaceId }), identifiers),
    },
  };
};
