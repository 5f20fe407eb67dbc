import { readBuildSetting } from '../../shared/readBuildSetting';

/** The roots default to the local server's stand-ins. Whoever sets one also allows it in the page's content security policy. */
export const importSettings = {
  trelloRoot: readBuildSetting('VITE_TRELLO_ROOT') || `${location.origin}/stand-ins/trello`,
  trelloKey: readBuildSetting('VITE_TRELLO_KEY') || '0'.repeat(32),
  asanaRoot: readBuildSetting('VITE_ASANA_ROOT') || `${location.origin}/stand-ins/asana`,
  /** Where users get their export file. */
  wunderlistExportUrl: readBuildSetting('VITE_WUNDERLIST_EXPORT_URL') || `${location.origin}/about-us`,
};
