import type { Pending } from '../framework/standIns';

/** What the shell promises and does not do yet. Whoever builds it deletes the line. */
export default {
  SharedAppLogic: {
    meanwhile: 'Editions, lists and workspaces have no names, no edition installs itself, and the phone app takes no shared content.',
  },

  TavrinProfileTabs: { meanwhile: 'The profile has no tabs.' },
  RecaptchaService: { meanwhile: 'No captcha can be solved.' },

  RouterService: { meanwhile: 'States cannot share what they do.' },
  TavrinHistoryService: { meanwhile: 'The last screen is not remembered.' },
  NavigationBarParameterService: { meanwhile: 'The frame shows no title.' },
  UiVisibilityService: { meanwhile: 'Nothing of a public page can be hidden.' },
  workspaceVisibility: { meanwhile: 'Workspaces cannot be folded.' },
  NavigationDialog: { meanwhile: 'There is no side navigation.' },
  WorkspaceService: { meanwhile: 'No workspace can be created.' },
  TavrinWorkspaceSettingsDialogService: { meanwhile: 'Workspaces have no settings.' },

  ErrorsHttpInterceptor: { meanwhile: 'Answers that block everything are not explained.' },
  MobileHttpInterceptor: { meanwhile: 'The phone app reaches no service.' },
  QueueDialog: { meanwhile: 'Waiting changes cannot be seen.' },
  SynchronizationStatusDialog: { meanwhile: 'Nobody sees what is being synchronized.' },
  ReleaseNotesDialog: { meanwhile: 'Nobody learns what is new.' },

  BackgroundsService: { meanwhile: 'There is no background.' },
  UserThemeDialog: { meanwhile: 'No theme can be chosen.' },
  TavrinSelectThemeDialog: { meanwhile: 'No theme can be chosen.' },

  GlobalSearchDialog: { meanwhile: 'Nothing can be searched.' },
  RecentGlobalSearchQueriesService: { meanwhile: 'Searches are not remembered.' },
  UserViewFilterLogic: { meanwhile: 'Cross-list views cannot be filtered.' },
  DefaultListFilter: { meanwhile: 'Lists cannot be filtered.' },
  CollectionServiceFilteredEntries: { meanwhile: 'Nobody is told that a changed entry leaves the filter.' },
  TavrinDisplayStringDomInterface: { meanwhile: 'Entry names have no classes.' },
  ListFilterOperators: { meanwhile: 'Lists cannot be filtered.' },

  mobileAppIsPaused$: { meanwhile: 'The phone app always counts as open.' },
  TavrinShareService: { meanwhile: 'No link can be shared.' },
  TavrinMobileRatingService: { meanwhile: 'The phone app cannot be rated.' },
  TavrinMobileIntentService: { meanwhile: 'The phone app takes nothing from others.' },
  TavrinExcelService: { meanwhile: 'Spreadsheets cannot be read.' },
  TavrinWordService: { meanwhile: 'Documents cannot be read.' },
} satisfies Pending;
