export interface FilesGroupOption {
  key: string;
  /** "created_at", "type", "userDisplayName", "workspaceId", or another property of a file. */
  column: string;
  /** The translated name. */
  name: string;
  iconClassNames: string;
}

export interface FilesOrderOption extends FilesGroupOption {
  direction: 'asc' | 'desc';
}
