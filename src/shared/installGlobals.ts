import { TavrinControlsShared } from './constants';
import { TavrinErrorCodes } from './errorCodes';
import { tavrinSDKConstants } from './sdkConstants';
import { TavrinSharedUtils } from './utils';
import { TavrinSharedWorkerUtils } from './utils/workerUtils';

/** Makes the shared objects available as global variables, for external scripts. Code of this project imports them. */
export function installGlobals(scope: object): void {
  Object.assign(scope, { TavrinErrorCodes, TavrinControlsShared, TavrinSharedUtils, TavrinSharedWorkerUtils, tavrinSDKConstants });
}
