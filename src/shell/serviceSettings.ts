import { apps } from '../shared/editions';
import { moveToSubdomain } from '../shared/hosts';
import { readBuildSetting } from '../shared/readBuildSetting';

const environment = import.meta.env;

/** If the operator has no website, a simple page of the server contains help, terms and support. */
const marketingSiteUrl = (environment.VITE_MARKETING_SITE_URL as string | undefined) ?? `${location.origin}/about-us`;

/** The operator's own URLs and names, which are set by environment variables of the build. */
export const serviceSettings = {
  /** The root URL of the public website, without a trailing slash. */
  marketingSiteUrl,
  /** Sign-in URL for visitors of embedded pages. */
  loginAddress:
    (environment.VITE_LOGIN_ADDRESS as string | undefined) ??
    moveToSubdomain(`${location.origin}/login`, apps.fendra.subdomain, location.origin),
  /** Short id of the public list with the documentation. */
  documentationListShortId: (environment.VITE_DOCUMENTATION_LIST as string | undefined) ?? 'documentation',
  /** The help article that a new wiki links to. If empty, there is no link. */
  wikiHelpUrl: readBuildSetting('VITE_WIKI_HELP_URL'),
  /** The help article that the view of tagged entries links to. If empty, there is no link. */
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
  /** The public list with the changes of each version. */
  changeLogUrl: (environment.VITE_CHANGE_LOG_URL as string | undefined) ?? `${marketingSiteUrl}/en/?page_id=changes`,
  contactEmail: (environment.VITE_CONTACT_EMAIL as string | undefined) ?? 'support@tavrin.example',
  /** The third-party captcha service. Its URL must also be allowed in the script policy (CSP) of the page. */
  captcha: {
    scriptUrl: readBuildSetting('VITE_CAPTCHA_SCRIPT'),
    siteKey: readBuildSetting('VITE_CAPTCHA_SITE_KEY'),
  },
  /** The hosts on which translators see their texts in the client. Since the tool is an external script, it is disabled by default. */
  inContextTranslation: {
    hosts: readBuildSetting('VITE_TRANSLATION_HOSTS').split(',').filter(Boolean),
    toolUrl: readBuildSetting('VITE_TRANSLATION_TOOL_URL'),
    project: readBuildSetting('VITE_TRANSLATION_PROJECT'),
  },
};
