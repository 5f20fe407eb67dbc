import type { Loaders, LoaderTools } from '../types';

/** Never kept here: the service is asked every time. */
export default ({ tavrinFetch }: LoaderTools): Loaders => ({
  GLOBAL_FILES: { load: (_identifiers, params) => tavrinFetch.post('users/me/files', params) },
  WORKSPACES: { loadDeprecated: () => tavrinFetch.get('users/me/deprecated-workspaces') },
});
