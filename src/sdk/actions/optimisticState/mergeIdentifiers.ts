import { isPlainObject, pick } from 'lodash-es';
import type { Identifiers, ResourceHandler } from '../../types';

/** Adds identifiers from the response, because those of a new record are not known before. */
export const completeIdentifiers = (identifiers: Identifiers, answer: any, { identifierValidation }: ResourceHandler): Identifiers =>
  isPlainObject(answer) ? { ...pick(answer, Object.keys(identifierValidation)), ...identifiers } : identifiers;
