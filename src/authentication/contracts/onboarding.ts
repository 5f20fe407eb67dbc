import type { List, ListElement, PredefinedCategory, View, ViewType } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

export interface TavrinOnboardingService {
  /** Sends the event to the edition's `trackEventsAPIUrlPath`. Rejects if there is none. */
  trackEvent(event: { name: string; [detail: string]: unknown }): angular.IPromise<unknown>;
  /** Returns null for users who prefer reduced motion. */
  runConfettiAnimation(): { destroy(): void } | null;
}

/** All texts must be translated. */
export interface CoachMarkOptions {
  title: string;
  text: string;
  /** The template key of an inline SVG image, which adapts to the theme. */
  image?: string;
  learnMoreLink?: string;
  /** Tracked as "in-app-<event>-completed" or "-aborted". */
  event?: string;
  showSkipButton?: boolean;
  /** Makes the highlighted copy of the anchor clickable. `next` completes the step. */
  onToggleCloneClicked?(step: { next(): void }): void;
}

export type PreAppSetupListTypeId = 'clients' | 'tasks' | 'travel_places' | 'custom';

export type PreAppSetupElement = Pick<ListElement, 'uuid' | 'name' | 'elementcategory'> & {
  isPrimary?: true;
  elementData?: { multiple: false; predefinedCategories?: Partial<PredefinedCategory>[] };
};

/** The data that the user enters in the setup dialogs. */
export interface InitialList {
  listTypeId: PreAppSetupListTypeId;
  listPrototype: { name: string; itemName: string | null; itemNamePlural: string | null; defaultViewModus?: ViewType };
  /** Begins with the primary field. */
  listElements: PreAppSetupElement[];
  /** The titles of the first entries. */
  tasks: string[];
  emails: string[];
}

export interface FendraPreAppSetupService {
  /** Installs the edition, and shows the setup dialogs first if they are due. Resolves with the list for the tour, if there is one. */
  startPreAppSetup(): PromiseLike<List | undefined>;
  createInitialList(initialList: InitialList): PromiseLike<List>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    // in the lazy module "tavrin.onboarding"
    TavrinOnboardingService: TavrinOnboardingService;
    /**
     * Shows a coach mark at the first visible match. Resolves on "Next", or if there is no match within a second. Rejects if the user
     * aborts.
     */
    openUserInterfaceOnboardingDialog: (selector: string, options: CoachMarkOptions) => PromiseLike<void>;

    // in the lazy module "tavrin.fendra.dialogs"
    FendraWelcomeDialog: () => DialogHandle;
    FendraHelpDialog: () => DialogHandle;
    FendraMatchListDialog: (parameters: { list: List }) => DialogHandle;
    FendraListIntegrationService: { integrateList(list: List): PromiseLike<unknown> };
    FendraGeneralAppSettingsDialog: () => DialogHandle;
    FendraAppSettingsOfflineDialog: () => DialogHandle;

    // in the lazy module "tavrin.fendra.onboarding"
    FendraPreAppSetupService: FendraPreAppSetupService;
    /** Shows the guided tour. Resolves when the tour has ended in any way. */
    FendraOnboardingFlow: (parameters: { list: List; view?: Pick<View, 'shortId'> }) => PromiseLike<unknown>;
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    'tavrin-onboarding-flow:abort': [];
  }
}
