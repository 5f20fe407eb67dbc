import { errorOf } from '../../shared/utils/errorOf';

/** Why a state could not be entered, from what the router tells: an answer of the service, or what a resolve was rejected with. */
export const errorOfState = (rejection: any): any => errorOf(rejection?.detail);
