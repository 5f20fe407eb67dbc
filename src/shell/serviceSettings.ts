import { apps } from '../shared/editions';
import { moveToSubdomain } from '../shared/hosts';
import { readBuildSetting } from '../shared/readBuildSetting';

const environment = import.meta.env;

/** If the operator has no website, a plain page of the server covers help, terms and support. */
const marketingSiteUrl = (environment.VITE_MARKETING_SITE_URL as string | undefined) ?? `${location.origin}/about-us`;

/** Addresses and names of the operator's own, taken from the environment of the build. */
export const serviceSettings = {
  /** Root of the public web site, without a slash at its end. */
  marketingSiteUrl,
  /** Sign-in URL for visitors of embedded pages. */
  loginAddress:
    (environment.VITE_LOGIN_ADDRESS as string | undefined) ??
    moveToSubdomain(`${location.origin}/login`, apps.fendra.subdomain, location.origin),
  /** Short id of the public list with the documentation. */
  documentationListShortId: (environment.VITE_DOCUMENTATION_LIST as string | undefined) ?? 'documentation',
  /** The help article that a new wiki links to. Empty: no link. */
  wikiHelpUrl: readBuildSetting('VITE_WIKI_HELP_URL'),
  /** The help article that the view of tagged entries links to. Empty: no link. */
  userTagsHelpUrl: readBuildSetting('VITE_USER_TAGS_HELP_URL'),
  /** The references that the form designer links to. */
  mimeTypesHelpUrl:
    readBuildSetting('VITE_MIME_TYPES_HELP_URL') || 'https://developer.mozilla.org/docs/Web/HTTP/Guides/MIME_types/Common_types',
  patternsHelpUrl:
    readBuildSetting('VITE_PATTERNS_HELP_URL') || 'https://developer.mozilla.org/docs/Web/JavaScript/Guide/Regular_expressions',
  /** Download URL of each supported browser. */
  supportedBrowserLinks: {
    chrome: 'https://www.google.com/chrome/',
    firefox: 'https://www.mozilla.org/firefox/new/',
    safari: 'https://www.apple.com/safari/',
    internetExplorer: 'https://support.microsoft.com/internet-explorer',
    edge: 'https://www.microsoft.com/edge',
  },
  /** Public list of what has changed from version to version. */
  changeLogUrl: (environment.VITE_CHANGE_LOG_URL as string | undefined) ?? `${marketingSiteUrl}/en/?page_id=changes`,
  contactEmail: (environment.VITE_CONTACT_EMAIL as string | undefined) ?? 'support@tavrin.example',
  /** The third-party captcha service. Its URL must also be allowed in the script policy (CSP) of the page. */
  captcha: {
    scriptUrl: readBuildSetting('VITE_CAPTCHA_SCRIPT'),
    siteKey: readBuildSetting('VITE_CAPTCHA_SITE_KEY'),
  },
  /** Translators see their texts on these hosts' pages; the tool is a script from outside, so no host has it by default. */
  inContextTranslation: {
    hosts: readBuildSetting('VITE_TRANSLATION_HOSTS').split(',').filter(Boolean),
    toolUrl: readBuildSetting('VITE_TRANSLATION_TOOL_URL'),
    project: readBuildSetting('VITE_TRANSLATION_PROJECT'),
  },
};
