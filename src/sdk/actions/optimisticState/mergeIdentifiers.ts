import { isPlainObject, pick } from 'lodash-es';
import type { Identifiers, ResourceHandler } from '../../types';

/** Where an answer belongs: what names a new record is known only from the answer. */
export const completeIdentifiers = (identifiers: Identifiers, answer: any, { identifierValidation }: ResourceHandler): Identifiers =>
  isPlainObject(answer) ? { ...pick(answer, Object.keys(identifierValidation)), ...identifiers } : identifiers;
