const environment = import.meta.env;

/** Addresses and names of the operator's own, taken from the environment of the build. */
export const serviceSettings = {
  /** Root of the public web site, without a slash at its end. */
  marketingSiteUrl: (environment.VITE_MARKETING_SITE_URL as string | undefined) ?? 'https://www.tavrin.example',
  contactEmail: (environment.VITE_CONTACT_EMAIL as string | undefined) ?? 'support@tavrin.example',
  /** Translators see their texts on these hosts' pages; the tool is a script from outside, so no host has it by default. */
  inContextTranslation: {
    hosts: ((environment.VITE_TRANSLATION_HOSTS as string | undefined) ?? '').split(',').filter(Boolean),
    toolUrl: (environment.VITE_TRANSLATION_TOOL_URL as string | undefined) ?? '',
    project: (environment.VITE_TRANSLATION_PROJECT as string | undefined) ?? '',
  },
};
