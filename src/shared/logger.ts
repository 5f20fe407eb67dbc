/** Where the shared library writes what a developer should see. A service may put its own log in place. */
interface Logger {
  warn(...values: unknown[]): void;
  error(...values: unknown[]): void;
}

export const logger: Logger = {
  warn: (...values) => console.warn(...values),
  error: (...values) => console.error(...values),
};
