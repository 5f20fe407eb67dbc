import { detectBrowser } from '../binding/browser';
import { module } from '../framework/modules';

/** Flags that the hosting page or the desktop shell sets on the window before the client starts. */
const host = window as Window & {
  tavrinElectron?: { is?: { windowsStore?: unknown } };
  tavrinIsInsideElectron?: unknown;
  electronWindowsStore?: unknown;
  tavrinIsInLegacyBrowser?: unknown;
};

const { isPhone, isTablet } = detectBrowser();

const isInsideAFrame = () => {
  try {
    return window.self !== window.top;
  } catch {
    // access may be denied if the parent has another origin
    return true;
  }
};

const bridge = host.tavrinElectron;
const bridgeIsPresent = !!bridge && Object.keys(bridge).length > 0;

module('tavrin.constants')
  .constant('tavrinIsOnMobile', isPhone || isTablet)
  .constant('tavrinIsOnMobilePhone', isPhone)
  .constant('tavrinIsOnTablet', isTablet)
  .constant('tavrinIsOnTouchScreen', matchMedia('(pointer: coarse)').matches || matchMedia('(any-pointer: coarse)').matches)
  .constant('tavrinIsInsideAnIframe', isInsideAFrame())
  .constant('tavrinIsInsideElectron', bridgeIsPresent || host.tavrinIsInsideElectron === true)
  .constant('tavrinInWindowsStore', (bridge?.is?.windowsStore ?? host.electronWindowsStore) === true)
  .constant('tavrinIsInLegacyBrowser', host.tavrinIsInLegacyBrowser === true)
  .constant('apiDocumentationContainerKey', 'tavrin-api-documentation-container');
