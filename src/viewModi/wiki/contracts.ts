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
  /** The landing page. */
  mainTextData?: WikiText;
  showNavigation?: boolean;
  /** A CSS width: pixels, or "100%". */
  mainContentWidth?: string;
  orderBy?: OrderTerm[];
}

export interface FilterCounts {
  total: number;
  filtered: number;
}

/** An entry with its subentries, or a heading over the entries that share a value. */
export interface WikiGroup {
  id: string;
  groupName: string;
  listEntry?: ListEntry;
  children: ListEntry[];
  sortOrder?: number;
  /** These two only while a filter is active. */
  filterCounts?: FilterCounts;
  matchesFilter?: boolean;
}

export interface GroupingParameters {
  listEntries: readonly ListEntry[];
  listElement: ListElement;
  sortingHandler: EntrySortingHandler;
  filterTree?: FilterTree | null;
  /** In a hierarchy: the entries to make groups of. All of them by default. */
  rootEntries?: readonly ListEntry[] | null;
}

interface WikiLink {
  uuid: string;
  title: string;
  href: string;
}

/** A group as the navigation shows it. Only the group of an entry has a link. */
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
  /** Without the groups that the filter has emptied. */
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
