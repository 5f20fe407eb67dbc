/** What went wrong: the answer of the service, which HTTP clients wrap, or the failure itself. */
export const errorOf = (failure: any): any => failure?.data?.error ?? failure;
