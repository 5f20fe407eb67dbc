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

type EntriesParameters = { [Name in keyof typeof entries as `entries.${Name}`]: ParametersFor<(typeof entries)[Name]> };

/** By "model.function". A loader that is not listed takes none. */
export interface LoaderParameters extends EntriesParameters {
  'entries.luceneSearch': Omit<Search, 'restrictToListIds'>;
  'entries.luceneSearchSubentries': Omit<Search, 'restrictToListIds'> & { restrictToEntryUUIDs?: readonly Uuid[] | null };
  'entry.load': { loadFromCache?: boolean };
  'entry.loadActivities': ParametersFor<typeof entryActivities>;

  'list.loadActivities': ParametersFor<typeof activityParameters>;
  'list.loadCriticalPaths': { dependencyElementAllId: AllId; dateElementAllId: AllId };
  'list.loadExportedListFiles': ParametersFor<typeof exportParameters>;
  'workspace.loadActivities': ParametersFor<typeof activityParameters>;
  'organization.loadActivities': ParametersFor<ReturnType<typeof getValidationForActivityLoader>>;
  'listAccesses.resolveUsers': { includeWorkspaceUsers?: boolean };
  'views.loadPreferred': ParametersFor<typeof wish>;
  'views.loadUsingAllId': { viewAllId: AllId };

  'globalEntries.load': ParametersFor<typeof pageParameters>;
  'globalEntries.loadColumns': ParametersFor<typeof pageParameters>;
  'globalEntries.search': ParametersFor<typeof globalSearch>;
  'globalEntries.luceneSearch': Search;
  'globalEntries.luceneSearchSubentries': Search;
  'globalEntries.loadForCalendarView': ParametersFor<typeof calendarParameters>;
  'globalEntries.loadAggregationsForCalendarView': ParametersFor<typeof calendarParameters>;
  'globalEntries.loadForTagsView': Paging & { tagIds?: readonly number[] | null };
  'globalEntries.loadForAssignmentsView': Paging & { assignedToUserAllId: AllId };
  'globalEntries.loadAggregationsForCorvanoDashboard': ParametersFor<typeof corvanoDashboard>;
  'globalEntries.loadVirtualCategories': ParametersFor<typeof virtualCategories>;
  'globalFiles.load': Paging & {
    listIds: readonly number[];
    orderBy?: OrderTerm | readonly OrderTerm[] | null;
    searchQuery?: string | null;
  };

  'currentUser.loadActivities': ParametersFor<typeof feedParameters>;
  'currentUser.loadActivityEnrichments': EnrichmentsOf;
  'currentUser.loadAllListViews': { viewType?: number };
  'currentUser.loadLatestActivities': Wanted;
  'currentUser.loadMatchingAccesses': { userId: AllId };
  'currentUser.luceneSearchComments': ParametersFor<typeof commentSearch>;

  'users.filter': ParametersFor<typeof filterParameters>;
  'users.search': Paging & { query?: string; includeSelf?: boolean };
  'users.loadSuggestionsForAssignmentsView': Paging;
}
