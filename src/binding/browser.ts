/** Each browser with the token that contains its version. The first match counts, because browsers also name those that they resemble. */
const browsers = {
  opera: /Opera.*Version\/(\d+)|(?:OPR|OPiOS|OPT|Coast|Opera)\/(\d+)/,
  samsungBrowser: /SamsungBrowser\/(\d+)/,
  ucbrowser: /UC?Browser\/(\d+)/,
  sleipnir: /Sleipnir\/(\d+)/,
  kMelon: /K-Meleon\/(\d+)/,
  msie: /(?:MSIE |Trident.*rv:)(\d+)/,
  msedge: /Edg(?:e|A|iOS)?\/(\d+)/,
  vivaldi: /Vivaldi\/(\d+)/,
  seamonkey: /SeaMonkey\/(\d+)/,
  sailfish: /Sailfish ?Browser\/(\d+)/,
  silk: /Silk\/(\d+)/,
  phantom: /PhantomJS\/(\d+)/,
  blackberry: /(?:BlackBerry|BB10).*Version\/(\d+)/,
  webos: /[Ww]eb[O0]S/,
  bada: /Bada.*Dolfin\/(\d+)/,
  tizen: /Tizen/,
  qupzilla: /QupZilla\/(\d+)/,
  firefox: /(?:Firefox|FxiOS)\/(\d+)/,
  chrome: /(?:Chrome|Chromium|CriOS)\/(\d+)/,
  android: /Android.*Version\/(\d+)/,
  safari: /AppleWebKit(?:.*Version\/(\d+))?/,
};

const engines = {
  msie: /MSIE|Trident/,
  msedge: /Edge\//,
  blink: /WebKit\/537\.36/,
  webkit: /WebKit/,
  gecko: /Gecko\//,
};

/** Each operating system with its version. On an iPad, Firefox names a Mac, and so does Safari, which cannot be told from one. */
const systems = {
  Windows: /Windows (NT [\d.]+)?/,
  // from iOS 26 on, only Safari's own version is the system's; the other one stays 18
  iOS: /iP(?:hone|ad|od)(?:.*Version\/([2-9]\d[\d.]*) Mobile\/\w+ Safari|.* OS ([\d_]+) like)?|Macintosh.* FxiOS/,
  macOS: /Macintosh(?:.*Mac OS X ([\d_.]+))?/,
  Android: /Android(?: ([\d.]+))?/,
  'Chrome OS': /CrOS/,
  Linux: /Linux/,
};

const devices = {
  tablet: /iPad|Macintosh.* FxiOS|Silk|Tablet(?! PC)|Nexus (?:7|8|9|10)\b/,
  phone: /Mobi|iPhone|iPod|Opera Mini/,
  // only phones add "Mobile"
  androidTablet: /Android/,
};

/** Returns the first row that matches, with the version that it has captured. */
function find<Name extends string>(table: Record<Name, RegExp>, userAgent: string) {
  for (const name in table) {
    const match = table[name].exec(userAgent);
    if (match) return { name, version: match.slice(1).find(Boolean)?.replaceAll('_', '.') };
  }
  return undefined;
}

/** Returns what the user agent tells about the browser, its operating system and the device. */
export function detectBrowser(userAgent = navigator.userAgent) {
  const browser = find(browsers, userAgent);
  const system = find(systems, userAgent);
  const device = find(devices, userAgent)?.name;
  return {
    name: browser?.name,
    /** The main version, which is not a number if the browser does not tell it. */
    version: Number(browser?.version ?? Number.NaN),
    engine: find(engines, userAgent)?.name,
    system: system?.name,
    systemVersion: system?.version,
    isPhone: device === 'phone',
    isTablet: device === 'tablet' || device === 'androidTablet',
  };
}
