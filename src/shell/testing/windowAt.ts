/** Returns the window for use as `$window`, but at another URL. Navigation is only recorded. */
export function windowAt(location: Partial<Location>): Window {
  const page = { href: window.location.href, reload() {}, ...location };
  return new Proxy(window, {
    get(target, name) {
      const value = name === 'location' ? page : Reflect.get(target, name);
      // native functions must be called on the real window
      return typeof value === 'function' && !value.prototype ? value.bind(target) : value;
    },
  });
}
