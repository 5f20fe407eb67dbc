import type { TranslateService } from '../framework/translate';
import { type ErrorCodeRecord, TavrinErrorCodes } from '../shared/errorCodes';
import type { ApiError } from '../shared/records';

const records = new Map<unknown, ErrorCodeRecord>(Object.values(TavrinErrorCodes).map((record) => [record.code, record]));

/**
 * Returns an error of the server or the data SDK with its name and description in the user's language. Where the server says more than the
 * general words for the error's code, it names the text that says it. Without such a text its own words stay.
 */
export function translateError<Value>($translate: TranslateService, error: Value): Value {
  const { code, name, description, message, descriptionId, descriptionValues } = (error ?? {}) as Partial<ApiError>;
  const record = records.get(code);
  if (!record && !descriptionId) return error;
  const translate = (id: string | false | undefined, text: string | undefined) => {
    const translated = id && $translate.instant(id, descriptionValues);
    return !translated || translated === id ? text : translated;
  };
  const translated = translate(descriptionId ?? (description === record?.description && record?.descriptionTranslateId), description);
  return {
    ...error,
    name: translate(name === record?.name && record?.nameTranslateId, name),
    description: translated,
    // some screens show the message, which repeats the description unless the server says something to developers
    ...(message === description ? { message: translated } : {}),
  };
}
