import type { AppConfigProvider } from '../../contracts';

/** The edition for notes. */
export function configureQuillory(provider: AppConfigProvider) {
  provider.assign({ 'CreateWorkspaceDialog.workspaceIconClassNames': 'tvi tvi-quillory' });
  // The edition's own hooks go here: provider.setInContext('installApp', …) for the first notebook.
}
