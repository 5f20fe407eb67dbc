import { TavrinErrorCodes } from '../../shared/errorCodes';
import { errorOf } from '../../shared/utils/errorOf';

/** Returns the reason why a state could not be entered: an error response of the server, or the rejection of a resolve. */
export function errorOfState(rejection: unknown) {
  const { detail } = (rejection ?? {}) as { detail?: Partial<angular.IHttpResponse<unknown>> };
  // the request got no response, which often happens before the client has noticed that it is offline
  if (detail?.status === -1 && detail.xhrStatus !== 'abort') return TavrinErrorCodes.NOT_AVAILABLE_OFFLINE;
  return errorOf(detail);
}
