/** Unwraps the server's error from the failure of an HTTP client; returns any other failure as it is. */
export const errorOf = (failure: any): any => failure?.data?.error ?? failure;
