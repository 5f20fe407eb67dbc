import type { EarlyServices } from '../framework/earlyServices';
import { readUserAddons } from './userAddonState';

export default {
  TavrinAddonService: ($injector) => readUserAddons($injector.get('AuthenticationService'), $injector.get('globals').appType),
} satisfies EarlyServices;
