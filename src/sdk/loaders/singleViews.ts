import { isMatch } from 'lodash-es';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { Identifiers, Loaders, LoaderTools } from '../types';

/** One view, out of all those of its list or workspace. */
export default ({ loaders }: LoaderTools): Loaders => {
  const oneOf = (all: 'VIEWS' | 'WORKSPACE_VIEWS', owner: 'listId' | 'workspaceId') => ({
    async load(identifiers: Identifiers) {
      const views: object[] = await loaders[all].load({ [owner]: identifiers[owner] });
      const view = views.find((candidate) => isMatch(candidate, identifiers));
      if (!view) throw TavrinErrorCodes.NOT_FOUND;
      return view;
    },
  });

  return { VIEW: oneOf('VIEWS', 'listId'), WORKSPACE_VIEW: oneOf('WORKSPACE_VIEWS', 'workspaceId') };
};
