import type { AppConfigProvider } from '../../contracts';

/** The edition for notes. The server makes the first notebook when it is installed. */
export function configureQuillory(provider: AppConfigProvider) {
  provider.assign({ 'CreateWorkspaceDialog.workspaceIconClassNames': 'tvi tvi-quillory' });
}
