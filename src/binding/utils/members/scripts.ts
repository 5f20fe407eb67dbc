/*
 * Offers loadScript as a $q promise, and replaces any failure by a rejection without a reason.
 */
import { inject } from '../../../framework/injectables';
import type { Utils } from '../../contracts';
import { loadScript } from '../loadScript';
import { membersOfUtils } from '../utilsService';

membersOfUtils.push(
  inject(['$q'], ($q) => ({ loadScript: (url) => $q.when(loadScript(url)).catch(() => $q.reject()) }) satisfies Partial<Utils>),
);
