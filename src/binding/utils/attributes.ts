/** True for an attribute without a value, "true", or its own name. */
export function isAttributeTruthy(attributes: Readonly<Record<string, unknown>>, name: string): boolean {
  // AngularJS sets some attributes of form fields to `true`
  return ['', 'true', name].includes(String(attributes[name]));
}

/** True for every value except "false". */
export const isSwitchedOn = (value: string | undefined): boolean => value !== undefined && value !== 'false';
