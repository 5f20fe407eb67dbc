import type { TranslateService } from '../../framework/translate';
import { type ErrorCodeRecord, TavrinErrorCodes } from '../../shared/errorCodes';

const records = new Map<unknown, ErrorCodeRecord>(Object.values(TavrinErrorCodes).map((record) => [record.code, record]));

/**
 * Returns an error of the server or the data SDK with its name and description in the user's language. Where the server says more than the
 * general words for the error's code, its own words stay.
 */
export function translateError<Value>($translate: TranslateService, error: Value): Value {
  const { code, name, description } = (error ?? {}) as Partial<ErrorCodeRecord>;
  const record = records.get(code);
  if (!record) return error;
  const translate = (id: string | undefined, text: string | undefined, general: string) => {
    const translated = id && text === general ? $translate.instant(id) : text;
    return translated === id ? text : translated;
  };
  return {
    ...error,
    name: translate(record.nameTranslateId, name, record.name),
    description: translate(record.descriptionTranslateId, description, record.description),
  };
}
