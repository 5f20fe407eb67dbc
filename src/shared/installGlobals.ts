import { TavrinControlsShared } from './constants';
import { TavrinErrorCodes } from './errorCodes';
import { tavrinSDKConstants } from './sdkConstants';
import { TavrinSharedUtils } from './utils';
import { TavrinSharedWorkerUtils } from './utils/workerUtils';

/** Publishes the shared objects under their names. Code of the project imports them; others find them here. */
export function installGlobals(scope: object): void {
  Object.assign(scope, { TavrinErrorCodes, TavrinControlsShared, TavrinSharedUtils, TavrinSharedWorkerUtils, tavrinSDKConstants });
}
