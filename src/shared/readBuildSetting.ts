const environment = import.meta.env;

/** Reads a variable from the build environment; empty if it is not set. */
export const readBuildSetting = (name: string): string => (environment[name] as string | undefined) ?? '';
