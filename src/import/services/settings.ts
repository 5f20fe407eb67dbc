import { readBuildSetting } from '../../shared/readBuildSetting';

/** The URLs default to the mocks of the local server. If you set one, also add it to the content security policy of the page. */
export const importSettings = {
  trelloRoot: readBuildSetting('VITE_TRELLO_ROOT') || `${location.origin}/stand-ins/trello`,
  trelloKey: readBuildSetting('VITE_TRELLO_KEY') || '0'.repeat(32),
  asanaRoot: readBuildSetting('VITE_ASANA_ROOT') || `${location.origin}/stand-ins/asana`,
  /** The page from which users get their export file. */
  wunderlistExportUrl: readBuildSetting('VITE_WUNDERLIST_EXPORT_URL') || `${location.origin}/about-us`,
};
