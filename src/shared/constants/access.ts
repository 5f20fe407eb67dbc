import { CODES } from '../records';

/** `resourceType` of an access. */
export const accessTypes = CODES.accessTypes;

/** The `provider` of an access without a user or group. */
export const accessProviders = CODES.accessProviders;

/** The kinds of resources that can have tags. */
export const resourceTypes = CODES.resourceTypes;

/** Determines how the list of restricted fields is interpreted. */
export const elementRestrictionModes = CODES.elementRestrictionModes;
