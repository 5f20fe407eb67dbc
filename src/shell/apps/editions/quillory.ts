import type { AppConfigProvider } from '../../contracts';

/** Configures the edition for notes. The server creates the first notebook during the installation. */
export function configureQuillory(provider: AppConfigProvider) {
  provider.assign({ 'CreateWorkspaceDialog.workspaceIconClassNames': 'tvi tvi-quillory' });
}
