/** Logs messages for developers. The server can replace it by its own log. */
interface Logger {
  warn(...values: unknown[]): void;
  error(...values: unknown[]): void;
}

export const logger: Logger = {
  warn: (...values) => console.warn(...values),
  error: (...values) => console.error(...values),
};
