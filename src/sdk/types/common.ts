/** Types that every part of the SDK uses. */

export type Unsubscribe = () => void;
export type Identifiers = Record<string, any>;
/** Description of parameters as `validateParameters` takes it. */
export type ParameterDescriptions = Record<string, { type?: string | string[]; default?: unknown; customCheck?: (value: any) => unknown }>;
