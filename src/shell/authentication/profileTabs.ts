/*
 * Registers a constant that holds the ids of the tabs.
 */
import { module } from '../../framework/modules';

module('kelbro.authentication').constant('TavrinProfileTabs', {
  profile: { id: 'profile' },
  integrations: { id: 'integrations' },
  appSettings: { id: 'app-settings' },
});
