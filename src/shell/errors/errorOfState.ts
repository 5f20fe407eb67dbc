import { errorOf } from '../../shared/utils/errorOf';

/** Returns the reason why a state could not be entered: an error response of the server, or the rejection of a resolve. */
export const errorOfState = (rejection: unknown) => errorOf((rejection as { detail?: unknown } | undefined)?.detail);
