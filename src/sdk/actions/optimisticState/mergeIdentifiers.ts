import { isPlainObject, pick } from 'lodash-es';
import type { Identifiers, ResourceHandler } from '../../types';

/** Adds identifiers from the response, because those of a new record are not known before. */
export const completeIdentifiers = (identifiers: Identifiers, response: unknown, { identifierValidation }: ResourceHandler): Identifiers =>
  isPlainObject(response) ? { ...pick(response as object, Object.keys(identifierValidation)), ...identifiers } : identifiers;
