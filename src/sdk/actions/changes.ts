import { differenceBy, pick } from 'lodash-es';

export const clearableText = { type: ['string', 'null', 'undefined'] } as const;

/** The parameters for the name, description and icon of a workspace or organization. */
export const appearanceValidation = {
  name: clearableText,
  description: clearableText,
  iconClassNames: clearableText,
  iconColor: clearableText,
  iconBackgroundColor: clearableText,
};

/** Returns the values that restore the record after the change. Keys that the record did not have before are left as changed. */
export const presentValuesOf = (record: object | null | undefined, change: object = {}): Record<string, unknown> =>
  pick(record as Record<string, unknown>, Object.keys(change));

/** Includes only the changed settings, because others may have changed the rest meanwhile. */
export function presentValuesAndSettingsOf(record: object | null | undefined, change: { settings?: object }): Record<string, unknown> {
  const values = presentValuesOf(record, change);
  return values.settings && change.settings ? { ...values, settings: presentValuesOf(values.settings as object, change.settings) } : values;
}

/** Only changed settings are sent, and the server merges them into the others in the same way. */
export const withChangedSettings = (record: { settings?: object | null }, change: { settings?: object }) => ({
  ...record.settings,
  ...change.settings,
});

/** Puts the records that the server changed first, and drops the held versions of them. */
export const changedFirst = <Value>(changed: Value[], held: Value[] | null | undefined, key: keyof Value & string): Value[] => [
  ...changed,
  ...differenceBy(held ?? [], changed, key),
];
