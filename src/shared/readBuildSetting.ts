const environment = import.meta.env;

/** What the environment of the build holds under the name; empty when it holds nothing. */
export const readBuildSetting = (name: string): string => (environment[name] as string | undefined) ?? '';
