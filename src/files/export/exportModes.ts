/*
 * Describes list exports as data: the switches a user can set and the formats on offer, each
 * listing by key the switches that apply to it. A consumer looks up a mode, resolves its option
 * keys in the shared switch table, and combines the result with the layout of a table view. That
 * layout is derived from the loosely typed view settings, with a default for each setting that is
 * absent.
 */
import type { ListElement, OrderTerm, View } from '../../shared/records';

/**
 * The keys double as field names of the export request, so renaming one changes what is sent. The
 * flag isOn is just the initial state.
 */
export const exportOptions = {
  includeRichText: { label: 'EXPORT_LIST_DIALOG.KEEP_RICH_TEXT', isOn: true },
  includeComments: { label: 'EXPORT_LIST_DIALOG.INCLUDE_COMMENTS', isOn: true },
  includeChecklists: { label: 'EXPORT_LIST_DIALOG.INCLUDE_CHECKLISTS', isOn: true },
  quoted: { label: 'EXPORT_LIST_DIALOG.QUOTED', isOn: false },
  includeDeprecatedEntries: { label: 'EXPORT_LIST_DIALOG.INCLUDE_DEPRECATED_ENTRIES', isOn: false },
};
export type ExportOption = keyof typeof exportOptions;

interface ExportMode {
  exportFormat: 'csv' | 'pdf' | 'json';
  title: string;
  allLabel: string;
  filteredLabel: string;
  options: readonly ExportOption[];
}

const allOptions = Object.keys(exportOptions) as ExportOption[];
const exportLabels = { allLabel: 'EXPORT_LIST_DIALOG.EXPORT_ALL_ITEMS', filteredLabel: 'EXPORT_LIST_DIALOG.EXPORT_WITH_CURRENT_FILTER' };

/**
 * Keys are upper case because the lookup converts the requested name first. The type makes unknown
 * names possibly undefined but guarantees CSV, which serves as the fallback.
 */
export const exportModes: Readonly<Record<string, ExportMode | undefined> & { CSV: ExportMode }> = {
  CSV: { exportFormat: 'csv', title: 'EXPORT_LIST_DIALOG.HEADING_CSV', ...exportLabels, options: allOptions },
  PDF: {
    exportFormat: 'pdf',
    title: 'EXPORT_LIST_DIALOG.HEADING_PRINT',
    allLabel: 'EXPORT_LIST_DIALOG.PRINT_ALL',
    filteredLabel: 'EXPORT_LIST_DIALOG.PRINT_FILTERED',
    options: allOptions,
  },
  JSON: {
    exportFormat: 'json',
    title: 'EXPORT_LIST_DIALOG.HEADING_JSON',
    ...exportLabels,
    options: ['includeComments', 'includeDeprecatedEntries'],
  },
};

/** Returns the columns and the order of a table view, for an export. */
export function getLayoutOfView(view: Pick<View, 'settings'> | null, elements: readonly Pick<ListElement, 'id' | 'shortId'>[]) {
  // Without a view the result is an empty column order, no hidden elements and a null sort order.
  const settings = view?.settings ?? {};
  // The settings refer to the sort element by shortId, while the export needs its id. If no
  // element matches, orderBy becomes null and the direction is dropped.
  const sortElement = elements.find(({ shortId }) => shortId === settings.sortBy);
  const direction = (settings.sortDirection || 'asc') as OrderTerm['direction'];
  return {
    elementOrder: (settings.elementOrder ?? []) as string[],
    hiddenElements: Object.keys(settings).filter((key) => (settings[key] as { isHidden?: boolean } | null)?.isHidden === true),
    orderBy: sortElement ? [{ elementId: sortElement.id, direction }] : null,
  };
}
