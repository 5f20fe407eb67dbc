import { isPlainObject, pick } from 'lodash-es';
import type { Identifiers, ResourceHandler } from '../../types';

/** Adds identifiers from the response, because those of a new record are not known before. */
export const completeIdentifiers = (identifiers: Identifiers, answer: unknown, { identifierValidation }: ResourceHandler): Identifiers =>
  isPlainObject(answer) ? { ...pick(answer as object, Object.keys(identifierValidation)), ...identifiers } : identifiers;
