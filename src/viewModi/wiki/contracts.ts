import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import type { FilterTree, List, ListElement, ListEntry, OrderTerm, TextType } from '../../shared/records';
import type { EntrySortingHandler } from '../../shared/utils/entries/sorting';
import type { DialogHandle } from '../../ui/contracts';

export type WikiGroupMode = 'grouped' | 'hierarchy';

export interface WikiText {
  text: string;
  textType: TextType;
}

export interface WikiViewSettings {
  groupByElementShortId?: string;
  textElementShortId?: string;
  /** The text of the landing page. */
  mainTextData?: WikiText;
  showNavigation?: boolean;
  /** A CSS width, either in pixels or "100%". */
  mainContentWidth?: string;
  orderBy?: OrderTerm[];
}

export interface FilterCounts {
  total: number;
  filtered: number;
}

/** An entry with its subentries, or a heading for the entries that share a value. */
export interface WikiGroup {
  id: string;
  groupName: string;
  listEntry?: ListEntry;
  children: ListEntry[];
  sortOrder?: number;
  /** The following two are only set while a filter is active. */
  filterCounts?: FilterCounts;
  matchesFilter?: boolean;
}

export interface GroupingParameters {
  listEntries: readonly ListEntry[];
  listElement: ListElement;
  sortingHandler: EntrySortingHandler;
  filterTree?: FilterTree | null;
  /** In a hierarchy, the entries for which groups are made. By default, these are all entries. */
  rootEntries?: readonly ListEntry[] | null;
}

interface WikiLink {
  uuid: string;
  title: string;
  href: string;
}

/** A group for the navigation. Only groups that represent an entry have a link. */
export interface WikiLinkGroup {
  id: string;
  title: string;
  link?: WikiLink;
  children: WikiLink[];
}

export interface TavrinWikiViewModusService {
  groupListEntriesByElement(parameters: GroupingParameters): WikiGroup[];
  getDisplayString(listEntry: ListEntry | null | undefined): string;
  getLink(list: List, listEntry: ListEntry): WikiLink;
  /** Leaves out groups without matching entries. */
  getLinkGroups(list: List, groups: readonly WikiGroup[]): WikiLinkGroup[];
  getHomeHref(): string;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinWikiViewModusService: TavrinWikiViewModusService;
    TavrinWikiNavigationDialog: (parameters: {
      list$: Observable<List>;
      listEntries$: Observable<ListEntry[]>;
      groups$: Observable<WikiGroup[]>;
      groupingMode$: Observable<WikiGroupMode>;
      listEntry$: Observable<ListEntry | undefined>;
      parentListEntry$: Observable<ListEntry | null>;
    }) => DialogHandle;
  }
}
