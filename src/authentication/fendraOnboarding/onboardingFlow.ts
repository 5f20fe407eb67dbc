import { type Injectables, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { wait } from '../../shared/utils/wait';
import { IntroVideoDialog, openChecklist, SuccessDialog } from './tourDialogs';
import { planTour } from './tourSteps';

type Tour = Parameters<Injectables['FendraOnboardingFlow']>[0];

lazyModule('tavrin.fendra.onboarding').factory(
  'FendraOnboardingFlow',
  inject(['$injector', '$rootScope', 'TavrinOnboardingService', 'TavrinUrlService'], ($injector, $rootScope, { trackEvent }, urls) => {
    function openList({ list, view }: Tour) {
      const target = { listShortId: list.shortId, listName: list.name };
      return view ? urls.goToViewState({ ...target, viewShortId: view.shortId }) : urls.goToListState(target);
    }

    async function preparePage(tour: Tour) {
      $injector.get('NavigationBarParameterService').isNavigationDialogVisible$.setValue(false);
      $injector.get('TavrinUiDialogService').updateDockSettings({ key: 'navigationPanel', dockMode: 'none', isOpen: false });
      // If the chat cannot be loaded, there is nothing to hide.
      $injector.get('UserFeedbackService').hideChat().catch(console.warn);
      await openList(tour);
    }

    /** The first steps depend on the view, which may still be loading when the user leaves the intro. */
    async function waitForView() {
      for (let retry = 0; retry < 50 && !$injector.get('CollectionService').getView(); retry++) await wait(100);
    }

    /** Resolves with whether the user wants to repeat the tour. */
    async function showTour(tour: Tour): Promise<boolean> {
      let isEnded = false;
      const stopListening = $rootScope.$on('tavrin-onboarding-flow:abort', () => {
        isEnded = true;
      });
      let checklist: ReturnType<typeof openChecklist> | undefined;
      try {
        void trackEvent({ name: 'in-app-started' });
        await preparePage(tour);
        if (isEnded) return false;
        await IntroVideoDialog($injector).open();
        await waitForView();
        if (isEnded) return false;

        checklist = openChecklist($injector, endTour);
        for (const step of planTour($injector, tour.list, checklist.completeNextItem)) {
          await step();
          if (isEnded) return false;
        }
        checklist.uncoverPage();
        return await SuccessDialog($injector).open();
      } catch (error) {
        // Skipping the tour rejects the open coach mark.
        if (isEnded) return false;
        throw error;
      } finally {
        stopListening();
        checklist?.close();
      }
    }

    const endTour = () => void $rootScope.$emit('tavrin-onboarding-flow:abort');

    async function run(tour: Tour) {
      if ($injector.get('tavrinIsOnMobile')) await openList(tour);
      else while (await showTour(tour)) void trackEvent({ name: 'in-app-restarted' });
    }

    let lastTour = Promise.resolve();
    return (tour) => {
      // The help that the tour opens also offers the tour. In that case, the tour restarts.
      endTour();
      lastTour = lastTour.then(() => run(tour)).catch((error) => console.error('The tour could not be shown.', error));
      return lastTour;
    };
  }),
);
