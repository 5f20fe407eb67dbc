import { CODES } from '../records';

/** `resourceType` of an access. */
export const accessTypes = CODES.accessTypes;

/** `provider` of an access that belongs to no user or group. */
export const accessProviders = CODES.accessProviders;

/** The kinds of resources that can have tags. */
export const resourceTypes = CODES.resourceTypes;

/** How a list of restricted fields is read. */
export const elementRestrictionModes = CODES.elementRestrictionModes;
