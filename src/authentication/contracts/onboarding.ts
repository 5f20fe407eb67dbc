import type { List, ListElement, PredefinedCategory, View, ViewType } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

export interface TavrinOnboardingService {
  /** Sends the event to the edition's `trackEventsAPIUrlPath`; rejects when it has none. */
  trackEvent(event: { name: string; [detail: string]: unknown }): angular.IPromise<unknown>;
  /** Null for users who prefer reduced motion. */
  runConfettiAnimation(): { destroy(): void } | null;
}

/** Texts are given translated. */
export interface CoachMarkOptions {
  title: string;
  text: string;
  /** The template key of a drawing. It is inline SVG, so that it follows the theme. */
  image?: string;
  learnMoreLink?: string;
  /** Reported as "in-app-<event>-completed" or "-aborted". */
  event?: string;
  showSkipButton?: boolean;
  /** Makes the highlighted copy of the anchor clickable; `next` completes the step. */
  onToggleCloneClicked?(step: { next(): void }): void;
}

export type PreAppSetupListTypeId = 'clients' | 'tasks' | 'travel_places' | 'custom';

export type PreAppSetupElement = Pick<ListElement, 'uuid' | 'name' | 'elementcategory'> & {
  isPrimary?: true;
  elementData?: { multiple: false; predefinedCategories?: Partial<PredefinedCategory>[] };
};

/** What the setup dialogs gather. */
export interface InitialList {
  listTypeId: PreAppSetupListTypeId;
  listPrototype: { name: string; itemName: string | null; itemNamePlural: string | null; defaultViewModus?: ViewType };
  /** The primary element first. */
  listElements: PreAppSetupElement[];
  /** The titles of the first entries. */
  tasks: string[];
  emails: string[];
}

export interface FendraPreAppSetupService {
  /** Installs the edition, after the setup dialogs where they are due. Resolves with the list for the tour, if there is one. */
  startPreAppSetup(): PromiseLike<List | undefined>;
  createInitialList(initialList: InitialList): PromiseLike<List>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    // of the lazy module "tavrin.onboarding"
    TavrinOnboardingService: TavrinOnboardingService;
    /** A coach mark at the first visible match. Resolves on Next, or when nothing matches within a second; rejects on abort. */
    openUserInterfaceOnboardingDialog: (selector: string, options: CoachMarkOptions) => PromiseLike<void>;

    // of the lazy module "tavrin.fendra.dialogs"
    FendraWelcomeDialog: () => DialogHandle;
    FendraHelpDialog: () => DialogHandle;
    FendraMatchListDialog: (parameters: { list: List }) => DialogHandle;
    FendraListIntegrationService: { integrateList(list: List): PromiseLike<unknown> };
    FendraGeneralAppSettingsDialog: () => DialogHandle;
    FendraAppSettingsOfflineDialog: () => DialogHandle;

    // of the lazy module "tavrin.fendra.onboarding"
    FendraPreAppSetupService: FendraPreAppSetupService;
    /** The guided tour. Resolves when it has ended, however it did. */
    FendraOnboardingFlow: (parameters: { list: List; view?: Pick<View, 'shortId'> }) => PromiseLike<unknown>;
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    'tavrin-onboarding-flow:abort': [];
  }
}
