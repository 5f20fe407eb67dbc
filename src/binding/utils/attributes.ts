/** Present without a value, "true", or its own name. */
export function isAttributeTruthy(attributes: Readonly<Record<string, unknown>>, name: string): boolean {
  // AngularJS sets some attributes of form fields to `true`
  return ['', 'true', name].includes(String(attributes[name]));
}

/** An attribute's value that says anything but "false". */
export const isSwitchedOn = (value: string | undefined): boolean => value !== undefined && value !== 'false';
