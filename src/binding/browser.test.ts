/*
 * Runs detectBrowser on a table of user agents and compares two short summaries: one of the
 * browser and its engine, one of the system and the kind of device. The constants hold the parts
 * that several user agents share.
 */
import { expect, test } from 'vitest';
import { detectBrowser } from './browser';

/**
 * The parenthesis stays open because Firefox adds its "rv:" inside it. The other rows close it
 * themselves.
 */
const windows = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64';
/**
 * Ends before the version of AppleWebKit, which the rows add.
 */
const mac = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit';
const iPhone = 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_6 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko)';
const android = 'Mozilla/5.0 (Linux; Android 10; K) AppleWebKit/537.36 (KHTML, like Gecko)';
/**
 * Edge, Opera and Samsung Internet also contain a Chrome token, so their rows depend on the order
 * in which the browsers are tried.
 */
const like = 'AppleWebKit/537.36 (KHTML, like Gecko) Chrome/131.0.0.0 Safari/537.36';

// The columns are the title, the user agent, the browser and the device. Both iPhone rows with
// Safari say "OS 18_6", but Version/26.1 wins because it is at least 20, whereas 18.6 is not taken
// from that token. The app on iPhone has no Version token, so its version is NaN. The "Tablet PC"
// of Internet Explorer 8 must not count as a tablet.
test.each([
  ['Chrome', `${windows}) ${like}`, 'chrome 131 blink', 'Windows NT 10.0'],
  ['Edge', `${windows}) ${like} Edg/130.0.2903.86`, 'msedge 130 blink', 'Windows NT 10.0'],
  ['Opera', `${windows}) ${like} OPR/116.0.0.0`, 'opera 116 blink', 'Windows NT 10.0'],
  ['Firefox', `${windows}; rv:133.0) Gecko/20100101 Firefox/133.0`, 'firefox 133 gecko', 'Windows NT 10.0'],
  ['Internet Explorer 11', 'Mozilla/5.0 (Windows NT 6.1; WOW64; Trident/7.0; rv:11.0) like Gecko', 'msie 11 msie', 'Windows NT 6.1'],
  ['Internet Explorer 8', 'Mozilla/4.0 (compatible; MSIE 8.0; Windows NT 6.1; Tablet PC 2.0)', 'msie 8 msie', 'Windows NT 6.1'],
  ['Chrome on Linux', `Mozilla/5.0 (X11; Linux x86_64) ${like}`, 'chrome 131 blink', 'Linux'],
  ['Chromebook', `Mozilla/5.0 (X11; CrOS x86_64 14541.0.0) ${like}`, 'chrome 131 blink', 'Chrome OS'],
  ['Safari, also on an iPad', `${mac}/605.1.15 (KHTML, like Gecko) Version/18.1 Safari/605.1.15`, 'safari 18 webkit', 'macOS 10.15.7'],
  ['Firefox on iPad', `${mac}/605.1.15 (KHTML, like Gecko) FxiOS/133.0 Safari/605.1.15`, 'firefox 133 webkit', 'iOS tablet'],
  [
    'old iPad',
    'Mozilla/5.0 (iPad; CPU OS 12_5_7 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/12.1.2 Mobile/15E148 Safari/604.1',
    'safari 12 webkit',
    'iOS 12.5.7 tablet',
  ],
  ['iPhone', `${iPhone} Version/18.6 Mobile/15E148 Safari/604.1`, 'safari 18 webkit', 'iOS 18.6 phone'],
  ['iPhone with iOS 26', `${iPhone} Version/26.1 Mobile/15E148 Safari/604.1`, 'safari 26 webkit', 'iOS 26.1 phone'],
  ['Chrome on iPhone', `${iPhone} CriOS/131.0.6778.73 Mobile/15E148 Safari/604.1`, 'chrome 131 webkit', 'iOS 18.6 phone'],
  ['app on iPhone', `${iPhone} Mobile/15E148 [FBAN/FBIOS;FBDV/iPhone15,2]`, 'safari NaN webkit', 'iOS 18.6 phone'],
  ['Android phone', `${android} Chrome/131.0.0.0 Mobile Safari/537.36`, 'chrome 131 blink', 'Android 10 phone'],
  ['Android tablet', `${android} Chrome/131.0.0.0 Safari/537.36`, 'chrome 131 blink', 'Android 10 tablet'],
  ['app on Android', `${android} Version/4.0 Chrome/131.0.6778.135 Mobile Safari/537.36`, 'chrome 131 blink', 'Android 10 phone'],
  [
    'Samsung Internet',
    `${android} SamsungBrowser/27.0 Chrome/125.0.0.0 Mobile Safari/537.36`,
    'samsungBrowser 27 blink',
    'Android 10 phone',
  ],
  ['Firefox on a tablet', 'Mozilla/5.0 (Android 14; Tablet; rv:133.0) Gecko/133.0 Firefox/133.0', 'firefox 133 gecko', 'Android 14 tablet'],
  ['unknown', 'unheard of', 'NaN', ''],
])('%s is detected', (_name, userAgent, browser, device) => {
  const { name, version, engine, system, systemVersion, isPhone, isTablet } = detectBrowser(userAgent);
  // Drops only undefined parts. NaN stays visible, which is why an unknown browser gives the text
  // "NaN".
  expect([name, version, engine].filter((part) => part !== undefined).join(' ')).toBe(browser);
  // Drops undefined and false alike, so a desktop computer shows just its system, and an unknown
  // device gives an empty text.
  expect([system, systemVersion, isPhone && 'phone', isTablet && 'tablet'].filter(Boolean).join(' ')).toBe(device);
});
