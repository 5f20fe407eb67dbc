/** The parameters of loaders. Where a loader validates them, the type is derived from that validation. */
import type { AllId, OrderTerm, Uuid } from '../../shared/records';
import type { getValidationForActivityLoader } from '../../shared/utils/activityLoaderParameters';
import type { ParametersFor } from '../../shared/utils/validateParameters';
import type { searchParameters as commentSearch } from '../loaders/commentSearch';
import type { EnrichmentsOf, feedParameters } from '../loaders/currentUserLoader';
import type { parameters as entries } from '../loaders/entries';
import type { activityParameters as entryActivities } from '../loaders/entry';
import type { calendarParameters, pageParameters } from '../loaders/globalEntries';
import type { parameters as corvanoDashboard } from '../loaders/globalEntries/corvano';
import type { parameters as virtualCategories } from '../loaders/globalEntries/virtualCategories';
import type { Wanted } from '../loaders/latestActivities';
import type { activityParameters, exportParameters } from '../loaders/list';
import type { Search } from '../loaders/query/entriesUtils';
import type { parameters as globalSearch } from '../loaders/query/globalSearch';
import type { filterParameters } from '../loaders/users';
import type { wish } from '../loaders/views';

interface Paging {
  skip?: number;
  limit?: number;
}

type EntriesParameters = { [Name in keyof typeof entries as `LIST_ENTRIES.${Name}`]: ParametersFor<(typeof entries)[Name]> };

/** By "RESOURCE_KIND.function". A loader that is not listed takes none. */
export interface LoaderParameters extends EntriesParameters {
  'LIST_ENTRIES.luceneSearch': Omit<Search, 'restrictToListIds'>;
  'LIST_ENTRIES.luceneSearchSubentries': Omit<Search, 'restrictToListIds'> & { restrictToEntryUUIDs?: readonly Uuid[] | null };
  'LIST_ENTRY.load': { loadFromCache?: boolean };
  'LIST_ENTRY.loadActivities': ParametersFor<typeof entryActivities>;

  'LIST.loadActivities': ParametersFor<typeof activityParameters>;
  'LIST.loadCriticalPaths': { dependencyElementAllId: AllId; dateElementAllId: AllId };
  'LIST.loadExportedListFiles': ParametersFor<typeof exportParameters>;
  'WORKSPACE.loadActivities': ParametersFor<typeof activityParameters>;
  'ORGANIZATION.loadActivities': ParametersFor<ReturnType<typeof getValidationForActivityLoader>>;
  'ACCESSES_PER_LIST.resolveUsers': { includeWorkspaceUsers?: boolean };
  'VIEWS.loadPreferred': ParametersFor<typeof wish>;
  'USER_VIEWS.loadUsingAllId': { viewAllId: AllId };
  'WORKSPACE_VIEWS.loadUsingAllId': { viewAllId: AllId };

  'GLOBAL_ENTRIES.load': ParametersFor<typeof pageParameters>;
  'GLOBAL_ENTRIES.loadColumns': ParametersFor<typeof pageParameters>;
  'GLOBAL_ENTRIES.search': ParametersFor<typeof globalSearch>;
  'GLOBAL_ENTRIES.luceneSearch': Search;
  'GLOBAL_ENTRIES.luceneSearchSubentries': Search;
  'GLOBAL_ENTRIES.loadForCalendarView': ParametersFor<typeof calendarParameters>;
  'GLOBAL_ENTRIES.loadAggregationsForCalendarView': ParametersFor<typeof calendarParameters>;
  'GLOBAL_ENTRIES.loadForTagsView': Paging & { tagIds?: readonly number[] | null };
  'GLOBAL_ENTRIES.loadForAssignmentsView': Paging & { assignedToUserAllId: AllId };
  'GLOBAL_ENTRIES.loadAggregationsForCorvanoDashboard': ParametersFor<typeof corvanoDashboard>;
  'GLOBAL_ENTRIES.loadVirtualCategories': ParametersFor<typeof virtualCategories>;
  'GLOBAL_FILES.load': Paging & {
    listIds: readonly number[];
    orderBy?: OrderTerm | readonly OrderTerm[] | null;
    searchQuery?: string | null;
  };

  'CURRENT_USER.loadActivities': ParametersFor<typeof feedParameters>;
  'CURRENT_USER.loadActivityEnrichments': EnrichmentsOf;
  'CURRENT_USER.loadAllListViews': { viewType?: number };
  'CURRENT_USER.loadLatestActivities': Wanted;
  'CURRENT_USER.loadMatchingAccesses': { userId: AllId };
  'CURRENT_USER.luceneSearchComments': ParametersFor<typeof commentSearch>;

  'USERS.filter': ParametersFor<typeof filterParameters>;
  'USERS.search': Paging & { query?: string; includeSelf?: boolean };
  'USERS.loadSuggestionsForAssignmentsView': Paging;
}
