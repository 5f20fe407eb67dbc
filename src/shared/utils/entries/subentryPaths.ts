/** Formats a path for display: "000001.000012" becomes "1.12.". */
export const formatSubentryPath = (path?: string | null): string =>
  `${(path ?? '')
    .split('.')
    .map((segment) => segment.replace(/^0+/, ''))
    .join('.')}.`;

/** 0 at the top level. */
export const subentryPathToDepth = (path?: string | null): number => (path ?? '').split('.').length - 1;

/** Formats the position below the root: "000001.000002.000010" becomes "2.10". */
export function getDisplayStringForHierarchyValue(value?: string | null): string {
  if (value === undefined || value === null) return '-';
  const segments = value.split('.').slice(1);
  return segments.length > 0 ? segments.map(Number).join('.') : 'Root';
}
